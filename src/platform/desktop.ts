/** The desktop shell around the app. Neither a device nor a browser tab has one. */
export const isDesktop: boolean = false;

export async function invoke(_command: string, _args?: Record<string, unknown>): Promise<unknown> {
  throw new Error('Not in the desktop app.');
}
