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

const indentText = '    ';

/** Where the lines of a code block start that a range touches. */
export function lineStartsIn({ node, pos }: { node: Node; pos: number }, from: number, to: number): number[] {
  const text = codeText(node);
  const start = pos + 1;
  const offset = Math.max(from - start, 0);
  const first = offset && text.lastIndexOf('\n', offset - 1) + 1;
  const starts = [start + first];
  for (let at = text.indexOf('\n', first); at >= 0 && start + at < to; at = text.indexOf('\n', at + 1))
    starts.push(start + at + 1);
  return starts;
}

/** Moves the line that starts at the position to the right. False outside code blocks. */
export function indent(tr: Transaction, $line: ResolvedPos): boolean {
  if (!isCodeblock($line.parent)) return false;
  tr.insert(tr.mapping.map($line.pos), tr.doc.type.schema.text(indentText));
  return true;
}

/** Takes that line back by what blanks it has, at most one step. */
export function outdent(tr: Transaction, $line: ResolvedPos): boolean {
  if (!isCodeblock($line.parent)) return false;
  const text = codeText($line.parent).slice($line.parentOffset);
  const blanks = /^(?:\t| {0,4})/.exec(text)![0].length;
  const at = tr.mapping.map($line.pos);
  if (blanks) tr.delete(at, at + blanks);
  return true;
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
