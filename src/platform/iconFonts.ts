/** The app's package brings the fonts of the icons. */
export const iconFonts: Promise<unknown> = Promise.resolve();
export const useIconFonts = (): boolean => true;
