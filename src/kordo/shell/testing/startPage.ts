import type { Node } from 'prosemirror-model';
import { EditorState, Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { afterAll, beforeAll, beforeEach, vi } from 'vitest';
import type { InitConfig } from '../../base/config/initConfig';
import { loseRanges } from '../../base/document/keptRanges';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { withoutBars } from '../../base/testing/noteView';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import type { EditorMediator } from '../entry/EditorMediator';
import { entryObject } from '../entry/entryObject';

const page = globalThis as Record<string, any>;

/** The whole page, as a host starts it that hears nothing. */
export function startPage(client: string, rte: InitConfig['rte'] = {}): void {
  document.body.innerHTML =
    '<vq-note id="vq-note"></vq-note><vq-tools id="vq-tools"></vq-tools><vq-components id="vq-components"></vq-components>';
  page.noteEditor = { handlePageEvent() {} };
  page.VQ = entryObject;
  entryObject.initializeKordo(
    JSON.stringify({ rte: { locale: 'en', ...rte }, env: { client }, user: { userID: 7 } }),
  );
}

export function endPage(): void {
  delete page.noteEditor;
  delete page.VQ;
}

export const vq = () => page.VQ as EditorMediator;

export function silenceConsole(): void {
  for (const level of ['log', 'warn', 'error', 'time', 'timeEnd'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
}

/** A page with an open note, for all tests of a file: they put their own documents into it. */
export function testInOpenNote(): void {
  beforeAll(() => {
    startPage('web');
    vq().setup({ guid: 'g', title: 'T', vqml: '<vq-note><div>a</div></vq-note>', editable: true } as any);
    vq().queryCommandValue('content');
  });
  beforeEach(silenceConsole);
  afterAll(endPage);
}

/** Puts another document into the open note, in place of the one before. */
export function showDoc(doc: Node, selection?: Selection): EditorView {
  const { view } = getEditorInstance()!;
  loseRanges(view);
  view.updateState(EditorState.create({ doc, plugins: view.state.plugins, selection }));
  return view;
}

/** The same with the document that a selection is of, made anew. */
export function showSelection(selection: Selection): EditorView {
  const { schema } = getEditorInstance()!.view.state;
  const doc = schema.nodeFromJSON(selection.$from.doc.toJSON());
  return showDoc(doc, Selection.fromJSON(doc, selection.toJSON()));
}

/** The same with stored markup. A "|" in its text is where the caret stands, two are the ends of a selection. */
export function showMarkup(markup: string): EditorView {
  const { schema } = getEditorInstance()!.view.state;
  const { doc, selection } = withoutBars(generateNoteDoc(`<vq-note>${markup}</vq-note>`, schema));
  const view = showDoc(doc, selection);
  view.focus();
  return view;
}
