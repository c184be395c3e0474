/** What a build is told from outside: where new versions of it come from. Without that nothing updates itself. */
module.exports = ({ config }) => ({
  ...config,
  android: {
    ...config.android,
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
