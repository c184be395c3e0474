import { startParameter } from './startParameter';

// The start address names the device that this browser tab stands for.
const FORMS = {
  phone: { model: 'Phone', maker: null, look: null },
  tablet: { model: 'Tablet', maker: null, look: null },
  tv: { model: 'TV', maker: null, look: 'modern' },
  'tv-classic': { model: 'TV', maker: null, look: 'classic' },
  firetv: { model: 'AFTV', maker: 'Amazon', look: null },
} as const;

const isForm = (name: string | null): name is keyof typeof FORMS =>
  name !== null && Object.hasOwn(FORMS, name);

const asked = startParameter('device');
export const form = FORMS[isForm(asked) ? asked : 'phone'];
export const isTV = form.model === 'TV' || form.model === 'AFTV';
