/** The links of invites, which a phone then opens in the app and not in its browser. */
function inviteLinks(site) {
  if (!site) return [];
  const { protocol, hostname, pathname } = new URL(site);
  const data = [{ scheme: protocol.slice(0, -1), host: hostname, path: pathname }];
  return [{ action: 'VIEW', autoVerify: true, category: ['BROWSABLE', 'DEFAULT'], data }];
}

/** What a build is told from outside. Without an address for new versions nothing updates itself. */
module.exports = ({ config }) => ({
  ...config,
  android: {
    ...config.android,
    intentFilters: [...config.android.intentFilters, ...inviteLinks(process.env.EXPO_PUBLIC_INVITE_SITE)],
    permissions: [
      ...config.android.permissions,
      ...(process.env.EXPO_PUBLIC_RELEASES ? ['REQUEST_INSTALL_PACKAGES'] : []),
    ],
  },
  runtimeVersion: { policy: 'fingerprint' },
  // Only scripts that were signed by the owner of this certificate run.
  updates: process.env.QUORVANE_UPDATES
    ? {
        url: process.env.QUORVANE_UPDATES,
        checkAutomatically: 'NEVER',
        fallbackToCacheTimeout: 0,
        codeSigningCertificate: './certs/certificate.pem',
        codeSigningMetadata: { keyid: 'main', alg: 'rsa-v1_5-sha256' },
      }
    : { enabled: false },
});
