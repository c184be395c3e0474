const {
  AndroidConfig,
  withAndroidManifest,
  withAndroidStyles,
  withAppBuildGradle,
  withGradleProperties,
  withMainActivity,
} = require('expo/config-plugins');

const { Manifest, Styles } = AndroidConfig;

/** What the Android app needs and no package's own plugin says. */
module.exports = (config) => withBuild(withOwnKey(withPlainStart(withMediaKeys(withManifest(config)))));

const withManifest = (config) =>
  withAndroidManifest(config, (mod) => {
    const application = Manifest.getMainApplicationOrThrow(mod.modResults);
    // Servers at home mostly speak plain HTTP.
    application.$['android:usesCleartextTraffic'] = 'true';
    // A player keeps what it loads ahead in the app's own memory.
    application.$['android:largeHeap'] = 'true';
    // The texts are English, so the layout doesn't turn round on an Arabic or Hebrew device.
    application.$['android:supportsRtl'] = 'false';
    // A remote that wakes up, a TV that is switched on behind a box, or other letters must not take the page away.
    Manifest.getMainActivityOrThrow(mod.modResults).$['android:configChanges'] +=
      '|navigation|colorMode|fontScale';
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

/** Android hands a media key that the app lets pass to the player as well, which would undo what the app made of it. */
const MEDIA_KEYS = `  override fun dispatchKeyEvent(event: android.view.KeyEvent): Boolean =
    super.dispatchKeyEvent(event) || (isMediaKey(event.keyCode) && ownsMediaKeys())

  private fun isMediaKey(code: Int): Boolean =
    code in android.view.KeyEvent.KEYCODE_MEDIA_PLAY_PAUSE..android.view.KeyEvent.KEYCODE_MEDIA_FAST_FORWARD ||
      code == android.view.KeyEvent.KEYCODE_MEDIA_PLAY ||
      code == android.view.KeyEvent.KEYCODE_MEDIA_PAUSE

  private fun ownsMediaKeys(): Boolean =
    com.facebook.react.uimanager.util.ReactFindViewUtil.findView(window.decorView, "ownsMediaKeys") != null
`;

const withMediaKeys = (config) =>
  withMainActivity(config, (mod) => {
    const opening = 'class MainActivity : ReactActivity() {\n';
    const { contents } = mod.modResults;
    if (!contents.includes(opening)) throw new Error('MainActivity does not look as expected.');
    mod.modResults.contents = contents.replace(opening, () => `${opening}${MEDIA_KEYS}\n`);
    return mod;
  });

/**
 * The template signs with a key that everybody has, and numbers every build 1. Android takes an update only with the
 * same key and a higher number. docs/releasing.md says where these properties come from.
 */
const OWN_KEY = `
def ownVersionCode = findProperty('quorvaneVersionCode')
def ownKeyStore = findProperty('quorvaneKeyStore')
def ownKeyAlias = findProperty('quorvaneKeyAlias')
def ownKeyPassword = findProperty('quorvaneKeyPassword')
android {
    if (ownVersionCode) {
        defaultConfig.versionCode = ownVersionCode.toInteger()
    }
    if (ownKeyStore) {
        signingConfigs {
            own {
                storeFile file(ownKeyStore)
                storePassword ownKeyPassword
                keyAlias ownKeyAlias
                keyPassword ownKeyPassword
            }
        }
        buildTypes.release.signingConfig = signingConfigs.own
    }
}
`;

const withOwnKey = (config) =>
  withAppBuildGradle(config, (mod) => {
    mod.modResults.contents += OWN_KEY;
    return mod;
  });

const BUILD = {
  // A release build looks through all packages at once: the template's 512 MB for classes are too few.
  'org.gradle.jvmargs': '-Xmx4096m -XX:MaxMetaspaceSize=1024m',
  // Phones and TVs, and emulators. No device is left for the template's fourth, x86.
  reactNativeArchitectures: 'armeabi-v7a,arm64-v8a,x86_64',
};

const withBuild = (config) =>
  withGradleProperties(config, (mod) => {
    const others = mod.modResults.filter(({ key }) => !(key in BUILD));
    const own = Object.entries(BUILD).map(([key, value]) => ({ type: 'property', key, value }));
    mod.modResults = [...others, ...own];
    return mod;
  });
