import { Editor, Element, Node, Path, Text, Transforms } from 'slate';
import { isItem, isList } from './lists';
import type { RichTextBlock, RichTextEditor, RichTextLeaf } from './RichTextEditor';

/** One line of what is pasted; an item knows the kind of its list. */
interface Line {
  block: RichTextBlock;
  list?: string;
}

const linesOf = (blocks: readonly RichTextBlock[], list?: string): Line[] =>
  blocks.flatMap(block =>
    isList(block) ? linesOf(block.children as RichTextBlock[], block.type) : [{ block, list }],
  );

const isPlain = ({ block }: Line) => block.children.every(child => Text.isText(child));
const textOf = (children: readonly Node[]) => children.map(child => Node.string(child)).join('');

/** Items that follow each other become one list again. */
function blocksOf(lines: readonly Line[]): RichTextBlock[] {
  const blocks: RichTextBlock[] = [];
  let open: string | undefined;
  for (const { block, list } of lines) {
    if (list && list === open) blocks.at(-1)!.children.push(block);
    else blocks.push(list ? { type: list, children: [block] } : block);
    open = list;
  }
  return blocks;
}

/**
 * Puts blocks in the place of the selection. The first goes on with the line of the caret, and what stood
 * behind the caret goes on with the last. In a list, all lines become items of it.
 */
export function pasteBlocks(editor: RichTextEditor, blocks: readonly RichTextBlock[]): void {
  const pasted = linesOf(blocks);
  if (pasted.length === 0 || !editor.selection) return;
  Editor.withoutNormalizing(editor, () => {
    editor.deleteFragment();
    const { anchor } = editor.selection!;
    const [first] = pasted;
    if (pasted.length === 1 && !first.list && isPlain(first)) {
      Transforms.insertNodes(editor, first.block.children as RichTextLeaf[], { select: true });
      return;
    }
    const [line, path] = Editor.above<RichTextBlock>(editor, {
      at: anchor,
      match: node => Element.isElement(node) && Editor.hasInlines(editor, node),
      mode: 'lowest',
    })!;
    const [parent] = Editor.parent(editor, path);
    const list = isItem(line) && isList(parent) ? parent.type : undefined;
    Transforms.splitNodes(editor, { at: anchor, match: node => node === line, always: true });
    const before = (Node.get(editor, path) as RichTextBlock).children;
    const after = (Node.get(editor, Path.next(path)) as RichTextBlock).children;

    const lines = pasted.map(given => ({ ...given }));
    // An empty line takes on what comes.
    if (isPlain(first) && textOf(before)) {
      const joined = { ...line, children: [...before, ...first.block.children] };
      lines[0] = { block: joined, list };
    } else if (textOf(before)) lines.unshift({ block: { ...line, children: before }, list });
    const last = lines.at(-1)!;
    const end = last.block.children.length - 1;
    if (isPlain(last)) {
      const rest = textOf(after) ? after : [];
      lines[lines.length - 1] = {
        ...last,
        block: { ...last.block, children: [...last.block.children, ...rest] },
      };
    } else if (textOf(after)) lines.push({ block: { ...line, children: after }, list });

    const made = list ? lines.map(({ block }) => ({ ...block, type: 'list-item' })) : blocksOf(lines);
    Transforms.removeNodes(editor, { at: Path.next(path) });
    Transforms.removeNodes(editor, { at: path });
    Transforms.insertNodes(editor, structuredClone(made), { at: path });
    // Behind the last pasted letter.
    let place = [...path.slice(0, -1), path.at(-1)! + made.length - 1];
    const lastMade = made.at(-1)!;
    if (isList(lastMade)) place = [...place, lastMade.children.length - 1];
    const point = isPlain(last) ? Editor.end(editor, [...place, end]) : Editor.end(editor, place);
    Transforms.select(editor, point);
  });
}
