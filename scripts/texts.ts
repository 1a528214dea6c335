/**
 * Holds the Spanish catalogue against the texts in the code.
 *   node scripts/texts.ts                     fails on texts without Spanish, unused entries and other placeholders
 *   node scripts/texts.ts --fill <file.json>  first takes missing wordings from a file of English to Spanish texts
 *   node scripts/texts.ts --prune             first drops the entries that no code uses
 */
import { existsSync, globSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, relative, resolve } from "node:path";
import { parseArgs } from "node:util";
import ts from "typescript";

type Catalogue = Record<string, string>;
/** What a constant holds: a text, or texts by name. */
type Constants = Map<string, ts.Expression>;

/** Which arguments are texts. Functions that are handed a translator call it `t` too. */
const TEXT_ARGUMENTS: Record<string, number[]> = { t: [0], msg: [0], tn: [1, 2] };

const root = resolve(import.meta.dirname, "..");
const cataloguePath = resolve(root, "src/foundation/spanish.json");
const { values: options } = parseArgs({
  options: { fill: { type: "string" }, prune: { type: "boolean" } },
});

const used = textsInCode();
if (options.fill || options.prune) update(options.fill, options.prune);
process.exitCode = report(readJson(cataloguePath)) ? 0 : 1;

/** Each text with the file that shows it. */
function textsInCode(): Map<string, string> {
  const paths = globSync("src/**/*.{ts,tsx}", {
    cwd: root,
    exclude: ["**/*.test.ts", "**/*.test.tsx", "**/testing/**"],
  });
  const files = new Map(paths.map((path) => [resolve(root, path), parse(resolve(root, path))]));
  const texts = new Map<string, string>();
  for (const [path, file] of files) {
    const constants = new Map([...importedConstants(file, files), ...constantsOf(file)]);
    visitCalls(file, (name, args) => {
      for (const index of TEXT_ARGUMENTS[name] ?? []) {
        for (const text of textsOf(args[index], constants)) texts.set(text, relative(root, path));
      }
    });
  }
  for (const text of serviceMessages()) texts.set(text, "service/messages.ts");
  return texts;
}

/** The service answers in English; the app translates what it shows of that. */
function serviceMessages(): string[] {
  const path = resolve(root, "service/messages.ts");
  if (!existsSync(path)) return [];
  return [...constantsOf(parse(path)).values()].flatMap((value) => textsOf(value, new Map()));
}

function parse(path: string): ts.SourceFile {
  return ts.createSourceFile(path, readFileSync(path, "utf8"), ts.ScriptTarget.Latest, true);
}

function visitCalls(node: ts.Node, onCall: (name: string, args: ts.NodeArray<ts.Expression>) => void) {
  if (ts.isCallExpression(node) && ts.isIdentifier(node.expression))
    onCall(node.expression.text, node.arguments);
  ts.forEachChild(node, (child) => visitCalls(child, onCall));
}

function constantsOf(file: ts.SourceFile): Constants {
  const constants: Constants = new Map();
  for (const statement of file.statements) {
    if (!ts.isVariableStatement(statement)) continue;
    for (const { name, initializer } of statement.declarationList.declarations) {
      if (initializer && ts.isIdentifier(name)) constants.set(name.text, initializer);
    }
  }
  return constants;
}

function importedConstants(file: ts.SourceFile, files: Map<string, ts.SourceFile>): Constants {
  const constants: Constants = new Map();
  for (const statement of file.statements) {
    if (!ts.isImportDeclaration(statement) || !ts.isStringLiteral(statement.moduleSpecifier)) continue;
    const path = resolve(dirname(file.fileName), statement.moduleSpecifier.text);
    const source = files.get(`${path}.ts`) ?? files.get(`${path}.tsx`);
    const names = statement.importClause?.namedBindings;
    if (!source || !names || !ts.isNamedImports(names)) continue;
    const exported = constantsOf(source);
    for (const { name, propertyName } of names.elements) {
      const value = exported.get((propertyName ?? name).text);
      if (value) constants.set(name.text, value);
    }
  }
  return constants;
}

/** Every text that an expression can give: both branches of a choice, all values of a table. */
function textsOf(node: ts.Expression | undefined, constants: Constants): string[] {
  const inside = (...parts: (ts.Expression | undefined)[]) =>
    parts.flatMap((part) => textsOf(part, constants));
  if (!node) return [];
  if (ts.isStringLiteralLike(node)) return [node.text];
  if (ts.isConditionalExpression(node)) return inside(node.whenTrue, node.whenFalse);
  if (ts.isBinaryExpression(node)) {
    const [left, right] = [inside(node.left), inside(node.right)];
    if (node.operatorToken.kind !== ts.SyntaxKind.PlusToken) return [...left, ...right];
    return left.flatMap((start) => right.map((end) => start + end));
  }
  // Shows up as a text without Spanish: values belong into placeholders.
  if (ts.isTemplateExpression(node)) return [node.getText()];
  if (ts.isElementAccessExpression(node)) return inside(node.expression);
  if (ts.isArrayLiteralExpression(node)) return inside(...node.elements);
  if (ts.isObjectLiteralExpression(node)) {
    return inside(
      ...node.properties.map((part) => (ts.isPropertyAssignment(part) ? part.initializer : undefined)),
    );
  }
  if (ts.isIdentifier(node)) {
    const value = constants.get(node.text);
    // Without the constants: a constant named like one that it is made of would go round for ever.
    return value ? textsOf(value, new Map()) : [];
  }
  if (ts.isParenthesizedExpression(node) || ts.isAsExpression(node) || ts.isSatisfiesExpression(node)) {
    return inside(node.expression);
  }
  return [];
}

/** Reads just before it writes, and replaces the file whole: several people may run this at the same time. */
function update(wordingsPath: string | undefined, isPruning = false) {
  const wordings = wordingsPath ? readJson(wordingsPath) : {};
  const catalogue = readJson(cataloguePath);
  for (const text of used.keys()) {
    if (!(text in catalogue) && text in wordings) catalogue[text] = wordings[text];
  }
  const kept = Object.keys(catalogue).filter((text) => !isPruning || used.has(text));
  const sorted = Object.fromEntries(kept.sort().map((text) => [text, catalogue[text]]));
  const temporary = `${cataloguePath}.${process.pid}`;
  writeFileSync(temporary, `${JSON.stringify(sorted, null, 2)}\n`);
  renameSync(temporary, cataloguePath);
}

function report(catalogue: Catalogue): boolean {
  const missing = [...used]
    .filter(([text]) => !catalogue[text])
    .map(([text, file]) => `${JSON.stringify(text)}  ${file}`);
  const unused = Object.keys(catalogue)
    .filter((text) => !used.has(text))
    .map((text) => JSON.stringify(text));
  const different = Object.entries(catalogue)
    .filter(([english, spanish]) => placeholders(english) !== placeholders(spanish))
    .map(([english]) => JSON.stringify(english));

  list("No Spanish in src/foundation/spanish.json", missing);
  list("Spanish that no code uses", unused);
  list("Other placeholders in Spanish", different);
  return missing.length + unused.length + different.length === 0;
}

function list(title: string, lines: string[]) {
  if (lines.length > 0) console.error(`${title} (${lines.length}):\n  ${lines.join("\n  ")}`);
}

function placeholders(text: string): string {
  return [...new Set(text.match(/\{\w+\}/g))].sort().join();
}

function readJson(path: string): Catalogue {
  return JSON.parse(readFileSync(path, "utf8"));
}
