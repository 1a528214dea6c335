// A page's script is no module: give SQLite's package the address that it reads from import.meta.
const ownAddress = ({ template }) => ({
  visitor: {
    MetaProperty: (path) => void path.replaceWith(template.expression.ast("({ url: self.location.href })")),
  },
});

module.exports = (api) => {
  api.cache(true);
  return {
    presets: ["babel-preset-expo"],
    overrides: [{ test: (file) => !!file && file.includes("sqlite-wasm/dist"), plugins: [ownAddress] }],
  };
};
