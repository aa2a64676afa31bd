import type { Node, ResolvedPos } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { localStore } from '../../../common/storage/localStore';
import { SetAttrsStep } from '../views/SetAttrsStep';
import { CodeBlockStorageKeys, isOldLang } from './codeBlockMeta';

export const isCodeblock = (node: Node | null | undefined): node is Node => node?.type.name === 'codeblock';

/** The code block right after the position, unless told otherwise, else the innermost one around it. */
export function codeBlockFor(
  $pos: ResolvedPos | null | undefined,
  lookAfter = true,
): { node: Node; pos: number } | null {
  if (!$pos) return null;
  if (lookAfter && isCodeblock($pos.nodeAfter)) return { node: $pos.nodeAfter, pos: $pos.pos };
  for (let depth = $pos.depth; depth > 0; depth--) {
    if (isCodeblock($pos.node(depth))) return { node: $pos.node(depth), pos: $pos.before(depth) };
  }
  return null;
}

export const inCodeblock = ($pos: ResolvedPos | null | undefined): boolean =>
  codeBlockFor($pos, false) !== null;

/** Whether a block's toolbar has the selection, or the focus. */
export function isInCodeBlckTool(selection: Selection | null): boolean {
  const node = selection?.anchorNode ?? document.activeElement;
  const element = node instanceof Element ? node : node?.parentElement;
  return !!element?.closest('.cm-tools');
}

/** The block's text, in which an offset is a place in the document: what is no text counts by its size. */
export function codeText(block: Node): string {
  let text = '';
  for (const child of block.children) text += child.text ?? '\ufffc'.repeat(child.nodeSize);
  return text;
}

/** Code that is set in by blanks goes on so: mixed with tabs, Python and YAML can't be read any more. */
export const indentOf = (code: string): string => /^(?:\t| {2,4})/m.exec(code)?.[0] ?? '\t';

const indentText = '    ';

/** Where the lines of a code block start that a range reaches into. One at whose start it ends isn't meant. */
export function lineStartsIn({ node, pos }: { node: Node; pos: number }, from: number, to: number): number[] {
  const text = codeText(node);
  const start = pos + 1;
  const offset = Math.max(from - start, 0);
  const first = offset && text.lastIndexOf('\n', offset - 1) + 1;
  const starts = [start + first];
  for (let at = text.indexOf('\n', first); at >= 0 && start + at + 1 < to; at = text.indexOf('\n', at + 1))
    starts.push(start + at + 1);
  return starts;
}

/** At an offset in the code. */
export interface CodeChange {
  from: number;
  to: number;
  text: string;
}

/** Each step copies the code: thousands of them would take all the memory that the page has. */
export const mostSteps = 1000;

/** Makes all changes, in their order, as one step. What stands between them keeps its marks. */
export function changeCodeAtOnce(tr: Transaction, pos: number, changes: readonly CodeChange[]): void {
  const { content, type } = tr.doc.nodeAt(pos)!;
  const parts: Node[] = [];
  const first = changes[0].from;
  let last = first;
  for (const { from, to, text } of changes) {
    parts.push(...content.cut(last, from).content);
    if (text) parts.push(type.schema.text(text));
    last = to;
  }
  tr.replaceWith(pos + 1 + first, pos + 1 + last, parts);
}

/** Moves the lines of a code block that a range touches to the right, or back by what blanks they have. */
export function shiftLines(
  tr: Transaction,
  block: { node: Node; pos: number },
  range: { from: number; to: number },
  isBack: boolean,
): void {
  const text = codeText(block.node);
  const start = block.pos + 1;
  const changes = lineStartsIn(block, range.from, range.to).flatMap((line): CodeChange | CodeChange[] => {
    const from = line - start;
    if (!isBack) return { from, to: from, text: indentText };
    const blanks = /^(?:\t| {0,4})/.exec(text.slice(from, from + 4))![0].length;
    return blanks ? { from, to: from + blanks, text: '' } : [];
  });
  // A long selection ends in the first and the last of them, and stays there.
  const steps =
    changes.length > mostSteps
      ? [changes.slice(0, 1), changes.slice(1, -1), changes.slice(-1)]
      : changes.map(change => [change]);
  const at = tr.mapping.map(block.pos);
  for (const step of steps.reverse()) changeCodeAtOnce(tr, at, step);
}

const settings = ['lang', 'theme', 'title', 'lineWrap', 'showLine'] as const;

export type CodeBlockSettings = { [Name in (typeof settings)[number]]?: unknown };

/** Changes how the code block at a position is shown; what isn't given stays. */
export function changeCodeBlock(
  tr: Transaction,
  pos: number,
  node: Node,
  value: CodeBlockSettings,
): Transaction {
  const given = settings.filter(name => value[name] !== undefined);
  const meta = { ...node.attrs.meta, ...Object.fromEntries(given.map(name => [name, value[name]])) };
  const old = isOldLang(value.lang);
  const codeblockLanguage = old ? old.alias : node.attrs.codeblockLanguage;
  return tr.step(new SetAttrsStep(pos, { ...node.attrs, meta, codeblockLanguage }));
}

/** New code blocks start with what was chosen last. */
export function rememberCodeBlockSettings(value: CodeBlockSettings): void {
  for (const [name, key] of Object.entries(CodeBlockStorageKeys)) {
    const chosen = value[name as keyof typeof CodeBlockStorageKeys];
    if (chosen !== undefined) localStore.setItem(key, String(chosen));
  }
}

/** Where the code block starts that holds the position: its own code editor takes keys, undo and select-all. */
export function codeBlockAround($pos: ResolvedPos): number | undefined {
  return $pos.parent.type.name === 'codeblock' ? $pos.before() : undefined;
}
