/*
 * Translates the note's decorations for a code block into CodeMirror marks: search matches become
 * classes, and other users' selections become a tinted range with a caret. Each update gathers
 * both lists anew and sends them to their two layers in one transaction. Offsets are used as they
 * come, counted from the start of the code.
 */
import { Decoration, type EditorView, WidgetType } from '@codemirror/view';
import type { DecorationSource, Decoration as NoteDecoration } from 'prosemirror-view';
import { parseColour } from '../../../common/colour/parseColour';
import type { AwarenessRecord } from '../../base/document/decorationAwareness';
import { classOfDecoration } from '../../base/editor/frameworkInternals';
import { type CodeMark, remoteLayer, searchLayer } from './highlightLayers';

class RemoteCaret extends WidgetType {
  constructor(
    readonly name: string,
    readonly color: string,
  ) {
    super();
  }

  eq(other: RemoteCaret): boolean {
    return other.name === this.name && other.color === this.color;
  }

  toDOM(): HTMLElement {
    const caret = document.createElement('span');
    caret.className = 'code-remote-caret';
    caret.style.setProperty('--user-color', this.color);
    caret.dataset.name = this.name;
    return caret;
  }

  ignoreEvent(): boolean {
    return true;
  }
}

/** Matches of the dialog come on the block, with their offsets; those of the host's find bar on its text. */
function searchMarks(
  decorations: readonly NoteDecoration[],
  inner: DecorationSource | undefined,
): CodeMark[] {
  const marks: CodeMark[] = [];
  const add = (from: number, to: number, name: string) =>
    marks.push({ from, to, decoration: Decoration.mark({ class: name }) });
  for (const { spec } of decorations) {
    if (spec.name === 'highlight')
      add(spec.from, spec.to, `search-match${spec.focus ? ' current-match' : ''}`);
  }
  inner?.forEachSet(set => {
    for (const decoration of set.find()) {
      const name = classOfDecoration(decoration);
      // CodeMirror throws on a mark over an empty range, so those are left out.
      if (name && decoration.from < decoration.to) add(decoration.from, decoration.to, name);
    }
  });
  return marks;
}

function remoteMarks(decorations: readonly NoteDecoration[]): CodeMark[] {
  const marks: CodeMark[] = [];
  for (const { spec } of decorations) {
    const { user, localAwarenessInfo }: AwarenessRecord = spec.awareness ?? {};
    const { cmSelectionAnchor: anchor, cmSelectionHead: head } = localAwarenessInfo?.detail ?? {};
    // Search matches come in the same list and have no such offsets. The type is tested because 0
    // is a valid place.
    if (typeof anchor !== 'number' || typeof head !== 'number') continue;
    const { name = '', color = '' } = user ?? {};
    // Without a readable colour the range turns grey.
    const { r, g, b } = parseColour(color) ?? { r: 128, g: 128, b: 128 };
    const style = `background-color: rgba(${r}, ${g}, ${b}, 0.3)`;
    if (anchor !== head) {
      // A selection may run backwards: anchor 9 and head 4 tint 4 to 9, with the caret at 4.
      const [from, to] = [Math.min(anchor, head), Math.max(anchor, head)];
      marks.push({ from, to, decoration: Decoration.mark({ attributes: { style } }) });
    }
    const widget = new RemoteCaret(name, color);
    marks.push({ from: head, to: head, decoration: Decoration.widget({ widget, side: 1 }) });
  }
  return marks;
}

/** Draws in the code what the note's decorations say of it. */
export class CodeMarks {
  private isEmpty = true;

  constructor(private readonly editor: EditorView) {}

  update(decorations: readonly NoteDecoration[], inner?: DecorationSource): void {
    const found = searchMarks(decorations, inner);
    const remote = remoteMarks(decorations);
    const isEmpty = !found.length && !remote.length;
    // Going from three matches to none still dispatches once, to clear the layers; further empty
    // updates then cost no transaction.
    if (isEmpty && this.isEmpty) return;
    this.isEmpty = isEmpty;
    this.editor.dispatch({ effects: [searchLayer.show.of(found), remoteLayer.show.of(remote)] });
  }
}
