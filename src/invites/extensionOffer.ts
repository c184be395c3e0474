// Extensions that came with an invite, until the new account is there to be asked about them.

let offered: readonly string[] = [];

export const offerExtensionsLater = (urls: readonly string[]): void => {
  offered = urls;
};

export function takeExtensionOffer(): readonly string[] {
  const urls = offered;
  offered = [];
  return urls;
}
