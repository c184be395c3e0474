const { AndroidConfig, withAndroidManifest, withAndroidStyles } = require('expo/config-plugins');

const { Manifest, Styles } = AndroidConfig;

/** What the Android app needs and no package's own plugin says. */
module.exports = (config) => withPlainStart(withManifest(config));

const withManifest = (config) =>
  withAndroidManifest(config, (mod) => {
    // Servers at home mostly speak plain HTTP.
    Manifest.getMainApplicationOrThrow(mod.modResults).$['android:usesCleartextTraffic'] = 'true';
    // A remote that wakes up must not restart the app, and with it the film.
    Manifest.getMainActivityOrThrow(mod.modResults).$['android:configChanges'] += '|navigation';
    // Stores conclude from the permissions that these are needed, and would hide the app from TVs without them.
    const optional = ['android.hardware.location', 'android.hardware.wifi'];
    const { manifest } = mod.modResults;
    manifest['uses-feature'] = [
      ...(manifest['uses-feature'] ?? []),
      ...optional.map((name) => ({ $: { 'android:name': name, 'android:required': 'false' } })),
    ];
    return mod;
  });

/** The app opens on its own background. Android 12 and later put the icon on it. */
const withPlainStart = (config) =>
  withAndroidStyles(config, (mod) => {
    mod.modResults = Styles.assignStylesValue(mod.modResults, {
      add: true,
      parent: { name: 'Theme.App.SplashScreen', parent: 'AppTheme' },
      name: 'android:windowBackground',
      value: '@color/activityBackground',
    });
    return mod;
  });
