/** React Native's list of all that it has in a browser would load each of it: this way only what is used. */
const loadWhatIsUsed = ({ template }) => ({
  visitor: {
    ExportNamedDeclaration(path, { filename }) {
      if (!filename.endsWith('/react-native-web/dist/index.js')) return;
      const { source, specifiers } = path.node;
      path.replaceWithMultiple(
        specifiers.map(
          ({ local, exported }) =>
            template.statement
              .ast`Object.defineProperty(exports, '${exported.name}', { enumerable: true, get: () => require('${source.value}').${local.name} })`,
        ),
      );
    },
  },
});

/** A browser runs worklets as they are: without the copies of their source, which only devices need, it loads far less. */
module.exports = (api) => {
  const web = api.caller((caller) => caller?.platform === 'web');
  return {
    presets: [['babel-preset-expo', { web: { worklets: false, reanimated: false } }]],
    plugins: web ? [['react-native-worklets/plugin', { omitNativeOnlyData: true }], loadWhatIsUsed] : [],
  };
};
