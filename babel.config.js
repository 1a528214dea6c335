// A page's script is no module: give SQLite's package the address that it reads from import.meta.
const ownAddress = ({ template }) => ({
  visitor: {
    MetaProperty: (path) => void path.replaceWith(template.expression.ast("({ url: self.location.href })")),
  },
});

// On Android, rows of the conversation would shake by a pixel or two whenever older ones come in: the list keeps its
// place by a hidden point so far down that a float has no fractions left, and rounds heights to no real pixel.
const steadyRows = ({ template }) => ({
  visitor: {
    VariableDeclarator({ node }) {
      if (node.id.name === "bias" && node.init?.value === 1e7) node.init = template.expression.ast("1e6");
    },
    FunctionDeclaration({ node }) {
      if (node.id?.name !== "roundSize") return;
      node.body = template.statement.ast(`{
        const density = require("react-native").PixelRatio.get();
        return Math.round(size * density) / density;
      }`);
    },
  },
});

// A page below the one in front has no size in browsers. Its list would take all rows for flat, and draw more and more.
const unseenRows = ({ template }) => ({
  visitor: {
    VariableDeclarator(path) {
      const measuring = path.getFunctionParent()?.node.id?.name;
      if (measuring !== "measureContainersInLayoutEffect" || path.node.id.name !== "element") return;
      path.node.init = template.expression.ast(
        "viewRef?.current?.getClientRects().length && viewRef.current",
      );
    },
  },
});

// Going back in the app, the router waits for the browser to step back too, but only for a tenth of a second. On a busy
// computer it comes later, and would be taken for the person's own "Back": the page opened meanwhile would close again.
const patientHistory = ({ types }) => ({
  visitor: {
    CallExpression({ node }) {
      const [callback, wait] = node.arguments;
      if (node.callee.name === "setTimeout" && callback.name === "done" && wait?.value === 100)
        node.arguments[1] = types.numericLiteral(10_000);
    },
  },
});

// Animations carry their own source text along, for the phone's second thread. Pages have none.
const animationsOfPages = ["react-native-worklets/plugin", { omitNativeOnlyData: true }];

module.exports = (api) => {
  const isForPages = api.caller((caller) => caller?.platform === "web");
  return {
    presets: [["babel-preset-expo", { web: { reanimated: false } }]],
    plugins: isForPages ? [animationsOfPages] : [],
    overrides: [
      { test: (file) => !!file && file.includes("sqlite-wasm/dist"), plugins: [ownAddress] },
      {
        test: (file) => !!file && file.includes("global-state/browserHistoryAdapter"),
        plugins: [patientHistory],
      },
      { test: (file) => /@legendapp\/list\/react-native\.m?js$/.test(file ?? ""), plugins: [steadyRows] },
      {
        test: (file) => /@legendapp\/list\/react-native\.web\.m?js$/.test(file ?? ""),
        plugins: [unseenRows],
      },
    ],
  };
};
