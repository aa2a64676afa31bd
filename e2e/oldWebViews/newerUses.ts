import { readFileSync } from 'node:fs';
import { type Node, parseSync, visitorKeys } from 'oxc-parser';

/** What Chrome 90 and Safari 15 both have, as `platformNames` names it. A line: `URL .revokeObjectURL #toJSON`. */
export const oldNames = new Set(
  readFileSync(new URL('oldNames.txt', import.meta.url), 'utf8')
    .trim()
    .split('\n')
    .flatMap(line => line.split(' ').map((word, index, [owner]) => (index ? owner + word : owner))),
);

/** How a script writes the name. Of a method, only that much is known without types: `#toSorted`. */
export const asWritten = (name: string) => name.replace(/^.*#/, '#');

/** The names that the browser at hand has beyond the old ones. A method's name counts if it was nobody's. */
export function newerNames(present: string[]): Set<string> {
  const old = new Set([...oldNames].map(name => asWritten(name)));
  // Whoever has an object of a newer class has named the class, or the way to it.
  const isOfOldClass = (name: string) => oldNames.has(name.split(/[.#]/)[0]);
  return new Set(
    present
      .filter(name => !/[.#]/.test(name) || isOfOldClass(name))
      .map(asWritten)
      .filter(name => !old.has(name)),
  );
}

function childrenOf(node: Node): Node[] {
  const isLabel = (key: string) =>
    /^(?:property|key|label)$/.test(key) && !('computed' in node && node.computed);
  const isType = (key: string) => /^type[A-Z]|^(?:returnType|implements|superTypeArguments)$/.test(key);
  if (/^TS(?:Interface|TypeAlias|Module)Declaration$/.test(node.type)) return [];
  return visitorKeys[node.type]
    .filter(key => !isLabel(key) && !isType(key))
    .flatMap(key => Reflect.get(node, key) ?? [])
    .filter(Boolean);
}

/** `window.URL.parse` is `URL.parse`. */
function pathOf(node: Node): string | undefined {
  if (node.type === 'Identifier') return node.name;
  if (node.type !== 'MemberExpression' || node.computed) return undefined;
  return `${pathOf(node.object) ?? ''}.${node.property.name}`.replace(/^(?:window|globalThis|self)\./, '');
}

const lastWord = (name: string) => name.replace(/^.*[.#]/, '');

/** The names that a node asks for rather than relies on: `typeof a.b`, `'b' in a`, `a.b?.()`, `if (a.b)`. */
function askedBy(node: Node): string[] {
  const tested = (test: Node): string[] => {
    if (test.type === 'UnaryExpression') return tested(test.argument);
    if (test.type === 'ChainExpression' || test.type === 'ParenthesizedExpression')
      return tested(test.expression);
    if (test.type === 'LogicalExpression') return [test.left, test.right].flatMap(tested);
    return test.type === 'MemberExpression' ? [lastWord(pathOf(test) ?? '')] : [];
  };
  if (node.type === 'UnaryExpression' && node.operator === 'typeof')
    return [lastWord(pathOf(node.argument) ?? '')];
  if (node.type === 'BinaryExpression' && node.operator === 'in' && node.left.type === 'Literal')
    return [String(node.left.value)];
  if (node.type === 'CallExpression' && node.optional) return tested(node.callee);
  if (node.type === 'MemberExpression' && node.optional) return tested(node.object);
  if (node.type === 'IfStatement' || node.type === 'ConditionalExpression') return tested(node.test);
  return node.type === 'LogicalExpression' ? tested(node.left) : [];
}

const isFunction = ({ type }: Node) => /Function(?:Declaration|Expression)$/.test(type);

/** Where a script relies on one of the names, and neither that function nor one around it asks for it. */
export function newerUses(file: string, text: string, newer: Set<string>): { name: string; near: string }[] {
  const { program, errors } = parseSync(file, text);
  if (errors.length) throw new Error(`${file}: ${errors[0].message}`);
  const uses: { name: string; at: number; asked: Set<string>[] }[] = [];
  const declared = new Set<string>();
  const visit = (node: Node, around: Set<string>[]) => {
    const asked = isFunction(node) ? [new Set<string>(), ...around] : around;
    for (const word of askedBy(node)) asked[0].add(word);
    for (const key of ['id', 'local']) declared.add(Reflect.get(node, key)?.name);
    const method = node.type === 'CallExpression' && node.callee.type === 'MemberExpression' && node.callee;
    // The globals in small letters that are no functions share their names with many a variable.
    for (const name of [pathOf(node), method && `#${lastWord(pathOf(method) ?? '')}`])
      if (name && newer.has(name) && !(node.type === 'Identifier' && /^[a-z]+$/.test(name)))
        uses.push({ name, at: node.end, asked });
    for (const child of childrenOf(node)) visit(child, asked);
  };
  visit(program, [new Set()]);
  return uses
    .filter(({ name, asked }) => !declared.has(name) && !asked.some(words => words.has(lastWord(name))))
    .map(({ name, at }) => ({ name, near: text.slice(Math.max(0, at - 70), at + 20) }));
}
