import type { BrowserContextOptions } from '@playwright/test';

/** The forms in which the app is looked at: start address and browser settings of each. */
export const FORMS = {
  phone: {
    device: 'phone',
    context: { viewport: { width: 412, height: 915 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true },
  },
  tablet: {
    device: 'tablet',
    context: { viewport: { width: 1280, height: 800 }, deviceScaleFactor: 1, hasTouch: true, isMobile: true },
  },
  tv: { device: 'tv', context: { viewport: { width: 1920, height: 1080 } } },
  'tv-classic': { device: 'tv-classic', context: { viewport: { width: 1920, height: 1080 } } },
} satisfies Record<string, { device: string; context: BrowserContextOptions }>;

export type Form = keyof typeof FORMS;

/** An address of the app as it is opened on that form of device. */
export const startAddress = (form: Form, path = '/') =>
  `${path}${path.includes('?') ? '&' : '?'}device=${FORMS[form].device}`;
