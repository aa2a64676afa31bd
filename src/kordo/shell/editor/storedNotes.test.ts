/*
 * Runs random notes through one real editor and checks what must hold for each: opening, saving,
 * typing, formatting and editing change nothing but what they should. A note goes in by the
 * content command and comes out by the content query, so the comparisons are mostly between stored
 * texts. Where letters or places matter, the tests read the document of `view` itself. All tests
 * share that view, so each run opens its own note first.
 */
import fc from 'fast-check';
import { redo, undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { forRandomNotes, storedNote } from '../../../common/testing/storedNotes';
import { takeInTypedText } from '../../base/editor/frameworkInternals';
import { leafText, readableText } from '../../base/text/readableText';
import { entryObject } from '../entry/entryObject';
import { values } from '../testing/everyPlace';
import { whatStays } from '../testing/whatStays';
import { KordoEditor } from './KordoEditor';
import '../note.css';

vi.setConfig({ testTimeout: 120_000 });

const page = globalThis as Record<string, any>;
/**
 * The names of the events sent to the host, in order. The first test empties it to see only what
 * comes after.
 */
let sent: string[] = [];
let view: EditorView;

beforeAll(async () => {
  document.body.innerHTML =
    '<vq-note id="vq-note"></vq-note><vq-tools id="vq-tools"></vq-tools><vq-components id="vq-components"></vq-components>';
  // Stands in for the host. It is there before the page is initialised, so that events sent during
  // the start find it.
  page.noteEditor = { handlePageEvent: (name: string) => sent.push(name) };
  page.VQ = entryObject;
  entryObject.initializeKordo(
    JSON.stringify({ rte: { locale: 'en' }, env: { client: 'web' }, user: { userID: 7 } }),
  );
  page.VQ.setup({ guid: 'g', title: 'T', vqml: '<vq-note><div>a</div></vq-note>', editable: true });
  // The view is taken only once the content is loaded, and is then kept for all tests.
  await vi.waitUntil(() => page.VQ.getStoreState().client.contentLoaded, 10_000);
  view = KordoEditor.getInstance()!.view;
});
afterAll(() => {
  delete page.noteEditor;
  delete page.VQ;
});

const open = (note: string) => page.VQ.execCommand('content', { content: `<vq-note>${note}</vq-note>` });
/**
 * Cuts off all up to the opening tag of the note, and the closing tag at the end. The `s` flag
 * lets the dot pass line breaks in what comes before the note.
 */
const content = (): string =>
  JSON.parse(page.VQ.queryCommandValue('content')).value.replace(/^.*?<vq-note>|<\/vq-note>$/gs, '');

function save(note: string): string {
  open(note);
  return content();
}

test('a note that is only opened and saved keeps all that a person would miss', () => {
  forRandomNotes(note => {
    open(note);
    // Emptied after the opening, so that a change reported from here on can only come from reading
    // the content.
    sent = [];
    expect(whatStays(content())).toEqual(whatStays(note));
    expect(sent).not.toContain('contentChanged');
  });
});

test('the second save of a note equals the first', () =>
  forRandomNotes(note => {
    // The first save may rewrite the markup; from then on it has to stay the same to the letter.
    const once = save(note);
    expect(save(once)).toBe(once);
  }));

test('a letter that is typed changes nothing else', () =>
  forRandomNotes(note => {
    // Compares with the saved form, as the random markup itself may be written differently when it
    // is stored.
    const before = save(note);
    const places: number[] = [];
    view.state.doc.descendants((node, pos, parent) => {
      // Before the last letter, not within an emoji.
      if (node.text && /[^\s\udc00-\udfff]\s*$/.test(node.text) && parent?.type.name !== 'codeblock')
        places.push(pos + node.text.trimEnd().length);
    });
    if (!places.length) return;
    // The length of the note chooses the place, so a note that failed is tried at the same place
    // again. For the text "ab " at 1 the place found is 1 + 2 = 3, and one less puts the caret
    // between a and b.
    const at = places[note.length % places.length] - 1;
    view.focus();
    view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, at)));
    // The browser writes this letter into the page, and observers of the page are told only when
    // the running code has ended. So the letter is taken in by hand before the content is read.
    document.execCommand('insertText', false, '§');
    takeInTypedText(view);
    const after = content();
    expect(after).toContain('§');
    // Only one § is taken out, so a letter that came in twice would fail.
    expect(after.replace('§', '')).toBe(before);
  }));

/**
 * Without a value of its own a command gets the one listed under its name.
 */
const exec = (name: string, value: unknown = values[name]) => page.VQ.execCommand(name, value);
const press = (key: string, shiftKey = false) => {
  const keyCode = { Backspace: 8, Tab: 9, Enter: 13, Delete: 46 }[key];
  // The browser does no editing of its own for an event made by a script, so only the editor's
  // handlers act on these keys.
  const event = { key, keyCode, shiftKey, bubbles: true, cancelable: true };
  view.dom.dispatchEvent(new KeyboardEvent('keydown', event));
};
const paste = (html: string, plain = '') =>
  exec('paste', {
    values: [
      { type: 'text/html', value: html },
      { type: 'text/plain', value: plain },
    ],
  });
/**
 * Cuts at once and returns the pasting as a second step. If the cut gives nothing, the empty
 * object stands in for it, so that parsing doesn't fail.
 */
const cut = () => {
  const { html, plain } = JSON.parse(exec('cut') || '{}');
  return () => paste(html, plain);
};

/** By these no text comes or goes. */
const arranging = Object.fromEntries([
  ...`bold italic superscript code highlight fontsize fontname forecolor uppercase removeformat unlink heading
    justifycenter lineheight indent outdent insertorderedlist insertunorderedlist inserttodolist inserttodo
    blockquote callout codeblock controltodos tablealign inserttablecol inserttablerow mergecells`
    .split(/\s+/)
    .map(name => [name, () => exec(name)]),
  ...['p', 'h1', 'ul', 'todolist', 'blockquote', 'callout', 'codeblock'].map(blockType => [
    `convert to ${blockType}`,
    () => exec('convertblock', { pos: view.state.selection.$from.before(1), blockType }),
  ]),
  ['Tab', () => press('Tab')],
  ['Shift Tab', () => press('Tab', true)],
  ['cut and paste', () => cut()()],
]);
/** These take the place of what is selected. */
const replacing: Record<string, [put: () => unknown, text: string]> = {
  Enter: [() => press('Enter'), ''],
  'delete command': [() => exec('delete'), ''],
  'pasted lines': [() => paste('<ul><li>p</li></ul><p>q</p>'), 'pq'],
};
/** At a caret they join blocks; within a text the browser itself acts. */
const joining = { Backspace: () => press('Backspace'), Delete: () => press('Delete') };

/** A part of the note’s length. A double would nearly always be one of its ends. */
const place = fc.nat(1000).map(part => part / 1000);
/**
 * One to three steps, each with a name and two places. The places are parts of the length, so they
 * fit the note however the steps before have changed it.
 */
const row = fc.array(
  fc.tuple(fc.constantFrom(...Object.keys({ ...arranging, ...replacing, ...joining })), place, place),
  { minLength: 1, maxLength: 3 },
);

/** The text nearest to a part of the note's length. */
const textAt = (part: number): number | undefined => {
  const { doc } = view.state;
  const $pos = doc.resolve(Math.floor(part * doc.content.size));
  // Looks onwards for a place in text first and then backwards, as there may be none behind the
  // last block. A note without text gives undefined.
  const $from = (Selection.findFrom($pos, 1, true) ?? Selection.findFrom($pos, -1, true))?.$from;
  // No caret comes into an emoji.
  const isInPair = /^[\udc00-\udfff]/.test($from?.nodeAfter?.text ?? '');
  // The second half of an emoji follows here, so the caret moves one on, behind the whole of it.
  return $from && $from.pos + Number(isInPair);
};

/** With the words of chips, which are text in code. */
const textOf = (from: number, to: number, doc = view.state.doc) => doc.textBetween(from, to, '', leafText);

/** Selects the text between two parts of the note's length: what is selected then, as a table keeps its end. */
function select(...parts: [number, number]): { from: number; to: number } | undefined {
  // The places come in random order, and the sort keeps the start before the end.
  const [from, to] = parts.sort((a, b) => a - b).map(textAt);
  if (from === undefined || to === undefined) return;
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));
  return view.state.selection;
}

test('a note that is saved with its selection is the same note, in which the same text is selected', () =>
  fc.assert(
    fc.property(storedNote, place, place, (note, ...ends) => {
      // As the editor itself has stored it.
      const before = save(save(note));
      // Kept from before the note is opened again: `from` and `to` are places in this document.
      const { doc } = view.state;
      const selected = select(...ends);
      if (!selected) return;
      const { from, to } = selected;
      const areCells = selected instanceof CellSelection;
      const { value } = JSON.parse(page.VQ.queryCommandValue('content', { saveSelection: true }));
      page.VQ.execCommand('content', { content: value });
      // Asked without the selection this time, so that a trace of it left in the note would show
      // up as a difference.
      expect(content()).toBe(before);
      const { selection } = view.state;
      // The parents are looked up in the old document, since a code block is an exception on
      // either side.
      const parents = [from, to].map(pos => doc.resolve(pos).parent);
      // Code holds text only, and no mark.
      if (parents.some(({ type }) => type.name === 'codeblock')) return;
      // Of cells the text is marked.
      if (areCells) expect(textOf(0, selection.from)).toBe(textOf(0, from, doc));
      else expect([selection.from, selection.to]).toEqual([from, to]);
    }),
    { numRuns: 60 },
  ));

/** Each letter with its formats, by its place. */
function letterFormats(): Map<number, Record<string, string>> {
  const letters = new Map<number, Record<string, string>>();
  view.state.doc.descendants(({ text, marks }, pos, parent) => {
    if (!text || parent?.type.name === 'codeblock') return;
    const formats = Object.fromEntries(marks.map(({ type, attrs }) => [type.name, JSON.stringify(attrs)]));
    // Each half of an emoji gets an entry of its own, as places in the document count them singly.
    // A format moves no letter, so the maps before and after can be compared place by place.
    for (let i = 0; i < text.length; i++) letters.set(pos + i, { text: text[i], ...formats });
  });
  return letters;
}

/** What else a format takes off, as it would hold over it. */
const rivals: Record<string, string[]> = {
  bold: ['fontweight'],
  superscript: ['subscript'],
  subscript: ['superscript'],
};
const formats =
  'bold,italic,underline,strikethrough,superscript,subscript,highlight,fontname,fontsize,forecolor';

test('a format comes to all selected letters or goes from all, and nothing else changes', () =>
  fc.assert(
    fc.property(
      storedNote,
      place,
      place,
      fc.constantFrom(...formats.split(',')),
      (note, start, end, name) => {
        open(note);
        // A note without text gives an empty range and is passed over, like a selection in which
        // both places are the same.
        const { from, to } = select(start, end) ?? { from: 0, to: 0 };
        if (from === to) return;
        const before = letterFormats();
        exec(name);
        const after = letterFormats();
        const own = new Set<string | undefined>();
        for (const [pos, letter] of after) {
          const isSelected = pos >= from && pos < to;
          // Only a selected letter may change, and only in this format and its rivals: bold may
          // also take off a font weight. For a letter outside the selection the list is empty, so
          // all its formats count.
          const changing = isSelected ? [name, ...(rivals[name] ?? [])] : [];
          const others = (formats = {}) =>
            Object.fromEntries(Object.entries(formats).filter(([format]) => !changing.includes(format)));
          expect(others(letter), `${name} at ${pos} of ${from} to ${to}`).toEqual(others(before.get(pos)));
          // Collects the format's values, with undefined for a letter that has none. If half the
          // selection was bold, the set must hold one value afterwards: all bold or all not.
          if (isSelected) own.add(letter[name]);
        }
        // The loop sees only letters that are there afterwards; one that got lost shows in the
        // count.
        expect(after.size).toBe(before.size);
        expect([...own].length, `${name} from ${from} to ${to}`).toBeLessThan(2);
      },
    ),
    { numRuns: 80 },
  ));

const chipSize = (node: Node | null) => (node?.isInline && !node.isText ? node.nodeSize : 0);
const isInOneLine = () => view.state.selection.$from.sameParent(view.state.selection.$to);

test('no step takes text that wasn’t selected, and each is undone and done again whole', () =>
  fc.assert(
    fc.property(storedNote, row, (note, steps) => {
      open(note);
      for (const [name, ...ends] of steps) {
        // Taken anew for each step, as the one before may have changed the note. It is not altered
        // by later transactions, so it still gives the old text after the step is made.
        const { doc } = view.state;
        let selected = select(...ends);
        // Within a line Tab writes over what is selected.
        const atCaret = name in joining || name === 'Enter' || (name === 'Tab' && isInOneLine());
        // Both ends at the same place make a caret, so that these keys have no selection to
        // remove.
        if (atCaret) selected = select(ends[0], ends[0]);
        if (!selected) return;
        let { from, to } = selected;
        // A chip beside the caret goes like a letter.
        if (name === 'Backspace') from -= chipSize(doc.resolve(from).nodeBefore);
        if (name === 'Delete') to += chipSize(doc.resolve(to).nodeAfter);
        // As text a date has digits.
        const letters = (text: string) => text.replace(/[\s\u200b\d/:-]/g, '').toLowerCase();
        const before = content();
        // A replacing step brings the text that should stand in the selection's place; for the
        // others the old text is expected to be there still. Pasted lines over "bc" in "abcd" must
        // give "apqd".
        const [put, text] = replacing[name] ?? [{ ...arranging, ...joining }[name], textOf(from, to, doc)];
        if (name === 'delete command' && from === to) continue;
        put();
        const expected = textOf(0, from, doc) + text + textOf(to, doc.content.size, doc);
        // Blanks, digits and capitals don't count here: blocks may be split or joined, and the
        // uppercase command may do its work, as long as the letters and their order stay.
        expect(letters(readableText(view.state.doc)), name).toBe(letters(expected));
        // Throws if the step has left a document that the schema doesn't allow, even when its text
        // is right.
        view.state.doc.check();
        const after = content();
        if (name === 'cut and paste') expect(after).toBe(before);
        // A step that changed nothing has nothing to undo, and the undo would take back the step
        // before it.
        if (after === before) continue;
        // A single undo must lead exactly to the state before this step, so the step may neither
        // be split in the history nor be merged with its forerunner. Doing it again then sets the
        // stage for the next one.
        undo(view.state, view.dispatch);
        expect(content(), `${name}, undone`).toBe(before);
        redo(view.state, view.dispatch);
        expect(content(), `${name}, done again`).toBe(after);
      }
    }),
    { numRuns: 150 },
  ));
