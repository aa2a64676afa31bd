import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { forRandomNotes } from '../../../common/testing/storedNotes';
import { takeInTypedText } from '../../base/editor/frameworkInternals';
import { entryObject } from '../entry/entryObject';
import { whatStays } from '../testing/whatStays';
import { KordoEditor } from './KordoEditor';
import '../note.css';

const page = globalThis as Record<string, any>;
let sent: string[] = [];
let view: EditorView;

beforeAll(async () => {
  document.body.innerHTML =
    '<vq-note id="vq-note"></vq-note><vq-tools id="vq-tools"></vq-tools><vq-components id="vq-components"></vq-components>';
  page.noteEditor = { handlePageEvent: (name: string) => sent.push(name) };
  page.VQ = entryObject;
  entryObject.initializeKordo(
    JSON.stringify({ rte: { locale: 'en' }, env: { client: 'web' }, user: { userID: 7 } }),
  );
  page.VQ.setup({ guid: 'g', title: 'T', vqml: '<vq-note><div>a</div></vq-note>', editable: true });
  await vi.waitUntil(() => page.VQ.getStoreState().client.contentLoaded, 10_000);
  view = KordoEditor.getInstance()!.view;
});
afterAll(() => {
  delete page.noteEditor;
  delete page.VQ;
});

const open = (note: string) => page.VQ.execCommand('content', { content: `<vq-note>${note}</vq-note>` });
const content = (): string =>
  JSON.parse(page.VQ.queryCommandValue('content')).value.replace(/^.*?<vq-note>|<\/vq-note>$/gs, '');

function save(note: string): string {
  open(note);
  return content();
}

test('a note that is only opened and saved keeps all that a person would miss', () => {
  forRandomNotes(note => {
    open(note);
    sent = [];
    expect(whatStays(content())).toEqual(whatStays(note));
    expect(sent).not.toContain('contentChanged');
  });
});

test('the second save of a note equals the first', () =>
  forRandomNotes(note => {
    const once = save(note);
    expect(save(once)).toBe(once);
  }));

test('a letter that is typed changes nothing else', () =>
  forRandomNotes(note => {
    const before = save(note);
    const places: number[] = [];
    view.state.doc.descendants((node, pos, parent) => {
      if (node.text?.trim() && parent?.type.name !== 'codeblock')
        places.push(pos + node.text.trimEnd().length);
    });
    if (!places.length) return;
    const at = places[note.length % places.length] - 1;
    view.focus();
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at)));
    document.execCommand('insertText', false, '§');
    takeInTypedText(view);
    const after = content();
    expect(after).toContain('§');
    expect(after.replace('§', '')).toBe(before);
  }));
