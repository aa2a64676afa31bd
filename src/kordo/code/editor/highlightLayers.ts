import { type Extension, StateEffect, StateField } from '@codemirror/state';
import { Decoration, type DecorationSet, EditorView } from '@codemirror/view';

export interface CodeMark {
  from: number;
  to: number;
  decoration: Decoration;
}

/** Replaces what a layer shows. Its marks then move with the text. */
function markLayer() {
  const show = StateEffect.define<readonly CodeMark[]>();
  const field = StateField.define<DecorationSet>({
    create: () => Decoration.none,
    update(marks, tr) {
      let shown = marks.map(tr.changes);
      for (const effect of tr.effects) {
        if (!effect.is(show)) continue;
        const { length } = tr.newDoc;
        const ranges = effect.value
          .filter(({ from, to }) => from >= 0 && from <= to && to <= length)
          .map(({ from, to, decoration }) => decoration.range(from, to));
        shown = Decoration.set(ranges, true);
      }
      return shown;
    },
    provide: field => EditorView.decorations.from(field),
  });
  return { show, field };
}

/** What others have selected, and where their carets stand. */
export const remoteLayer = markLayer();
/** Matches of a search. */
export const searchLayer = markLayer();

export const highlightLayers: Extension = [remoteLayer.field, searchLayer.field];
