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

/**
 * The router compares names by the alphabet only to see whether they are the same. A browser would load the alphabet's order
 * for that before its first page.
 */
const compareLetters = ({ template }) => ({
  visitor: {
    BinaryExpression(path, { filename }) {
      if (!filename.endsWith('/expo-router/build/fork/getStateFromPath.js')) return;
      const { left, operator } = path.node;
      if (operator !== '!==' || left.callee?.property?.name !== 'localeCompare') return;
      path.replaceWith(template.expression.ast`${left.callee.object} !== ${left.arguments[0]}`);
    },
  },
});

/** A browser runs worklets as they are: without the copies of their source, which only devices need, it loads far less. */
module.exports = (api) => {
  const web = api.caller((caller) => caller?.platform === 'web');
  return {
    presets: [
      [
        'babel-preset-expo',
        { web: { worklets: false, reanimated: false }, 'react-compiler': { panicThreshold: 'all_errors' } },
      ],
    ],
    plugins: [
      compareLetters,
      ...(web ? [['react-native-worklets/plugin', { omitNativeOnlyData: true }], loadWhatIsUsed] : []),
    ],
  };
};
