/*
 * Carries out the host's formatting commands on the text being written. The commands go through
 * `change`, which finds the open editor, runs the edit once the given wait allows it, and
 * dispatches the resulting formats as `richTextStatus`. Finished text has no flag of its own: its
 * opacity tells, both for the status and for the toggle.
 */
import { Editor, Element, type Node, Transforms } from 'slate';
import { parseJson } from '../../../common/text/parseJson';
import { setLineType } from '../../base/richText/lists';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { toggleMark } from '../../base/richText/richTextCommands';
import { getRichtextStatus as coreStatus } from '../../base/richText/richTextStatus';
import { whenComposed, whenMarkable } from '../../base/richText/typing/finishComposing';
import { appStore, openEditor } from '../store/appStore';

/**
 * A missing opacity counts as 1: '0.5' gives true, '1' or none gives false.
 */
const isFinished = (node: Node) => Element.isElement(node) && Number(node.opacity ?? 1) < 1;

/** Whether a passage of the text is struck as done. */
export function isFinishedActive(editor: RichTextEditor): boolean {
  const [found] = Editor.nodes(editor, {
    at: [],
    match: isFinished,
  });
  return Boolean(found);
}

export function getRichtextStatus(editor: RichTextEditor) {
  const { selection } = editor;
  // Without a selection the empty path stands for the whole text. `unhangRange` keeps a line out
  // that the selection touches only at its very start.
  const [finished] = Editor.nodes(editor, {
    at: selection ? Editor.unhangRange(editor, selection) : [],
    match: isFinished,
  });
  return {
    ...coreStatus(editor),
    type: (editor.children[0] as Element | undefined)?.type ?? 'paragraph',
    textAlignment: 'left',
    isFinished: Boolean(finished),
  };
}

/** Changes the text being written and reports its formats; false when that fails or there is none. */
function change(edit: (editor: RichTextEditor) => void, whenReady = whenComposed): boolean {
  const { eventManager, life } = appStore.getState();
  const editor = openEditor();
  if (!editor) return false;
  return whenReady({ editor, life }, () => {
    try {
      // The host's JSON is parsed inside `edit`, so an error thrown by the parsing ends as false
      // too.
      edit(editor);
      eventManager?.dispatch('richTextStatus', getRichtextStatus(editor));
      return true;
    } catch {
      return false;
    }
  });
}

interface Format {
  format: string;
  value?: string;
}

/** Hosts send it as it is, or as its JSON text. */
const formatOf = (given: Format | string): Format =>
  typeof given === 'string' ? parseJson<Format>(given) : given;

export const editNodeMark = (_name: string, given: Format | string): boolean =>
  Boolean(given) &&
  change(editor => {
    const { format, value } = formatOf(given);
    toggleMark(editor, format, value);
  }, whenMarkable);

export const editNodeType = (_name: string, given: Format | string): boolean =>
  Boolean(given) && change(editor => setLineType(editor, formatOf(given).format));

/** Strikes the whole text through as done, or takes that back. */
export const editFinished = (): boolean =>
  change(editor => {
    // One finished passage is enough: a half struck text is cleared as a whole first, and the next
    // call strikes all of it.
    const wasFinished = isFinishedActive(editor);
    // Only the elements that hold text directly are changed, not the lists around them. Taking
    // back writes '1', which `isFinished` reads as not done.
    Transforms.setNodes(
      editor,
      wasFinished
        ? { textDecoration: 'none', opacity: '1' }
        : { textDecoration: 'line-through', opacity: '0.5' },
      { at: [], match: node => Element.isElement(node) && Editor.hasInlines(editor, node), mode: 'lowest' },
    );
  });
