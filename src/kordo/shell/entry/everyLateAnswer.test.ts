/**
 * What becomes of the note when the host answers late: its place has moved, is gone, or another note is open. As it
 * stands in `everyLateAnswer.txt`. Where a change is meant, `-u` writes the record anew: its difference shows what
 * else it has changed.
 */
import fc from 'fast-check';
import { redo, redoDepth, undo, undoDepth } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { NodeSelection, Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeDatePickedCallback } from '../../base/dates/dateChips';
import { isInGroup } from '../../base/document/findNodes';
import { keepRange } from '../../base/document/keptRanges';
import { tellBlock } from '../../base/document/toldBlocks';
import { getEditorInstance } from '../../base/editor/editorInstance';
import type { ResourceView } from '../../base/resources/resourceInsertion';
import { expectCard } from '../../cards/bookmark/bookmarkCommand';
import { editByHost } from '../../cards/math/mathBlockCommand';
import { lockSelection, restoreText, unlockSelection } from '../../crypt/lockedText';
import { showText } from '../../crypt/shownText';
import { describeNote } from '../testing/describeNote';
import { endPage, silenceConsole, startPage, vq } from '../testing/startPage';

// The page is started once for all tests here, and each case gets its own note by open.
beforeAll(() => {
  silenceConsole();
  startPage('win');
});
afterAll(endPage);

/**
 * There is one place for each request: a word to split, a link, code, a file, a list and a last
 * line. The searches below take the first match, so a word added further up can change what they
 * find.
 */
const text =
  '<div>one</div><div>two <a href="https://a.test/">link</a> end</div><div style="--vq-codeblock:true;">code</div>' +
  '<vq-media hash="bb" type="application/pdf"/><ul><li>item</li></ul><table><tr><td>cell</td></tr></table><div>last</div>';

/**
 * Every note is opened under the same guid, also the one that stands for another note, so the guid
 * doesn't tell them apart.
 */
function open(markup: string): EditorView {
  vq().setup({ guid: 'g', title: 'T', vqml: `<vq-note>${markup}</vq-note>`, editable: true } as any);
  vq().queryCommandValue('content');
  return getEditorInstance()!.view;
}

/** The place of a text, or of a block of that type. */
function placeOf({ state: { doc } }: EditorView, what: string): number {
  // -1 stands for not found, and the first match in document order wins. A text is found only
  // within one text node: a change of format, as at the link, ends the node, so a search across it
  // fails.
  let place = -1;
  doc.descendants((node, pos) => {
    if (place >= 0) return;
    // "wo " begins one letter into "two ", so the result lies inside the word, where a line can be
    // split or letters can be put in.
    if (node.text?.includes(what)) place = pos + node.text.indexOf(what);
    else if (node.type.name === what) place = pos;
  });
  return place;
}
/**
 * Without an end it sets a caret. The document is read from the view at the call, so the positions
 * have to fit the note as it is then.
 */
const select = (view: EditorView, from: number, to = from) =>
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, from, to)));

/**
 * A request does at once what comes before the host's work, and returns the answer to be given
 * later. The answer can be called more than once, and the first test does call it twice.
 */
type Answer = () => unknown;
/**
 * Nothing runs until the returned function is called, but the value is built at the request and
 * isn't adapted to later changes.
 */
const exec = (name: string, value: object) => () => vq().execCommand(name, value);
/** The host was told of a block, and acts on it. */
const onBlock = (block: string, name: string, value: object) => (view: EditorView) => {
  // The position is taken at the request and sent back unchanged, however the note has moved
  // since. Finding the right block from it is left to the command.
  const pos = tellBlock(view, placeOf(view, block));
  return exec(name, { pos, ...value });
};
const file = { action: 'insert', hash: 'cc', mime: 'application/zip', filename: 'c.zip', reference: 'r' };

/**
 * Each entry looks up its places in the note just opened, so they are right at the request and may
 * be stale at the answer.
 */
const requests: Record<string, (view: EditorView) => Answer> = {
  'a card at the caret': view => {
    select(view, placeOf(view, 'wo '));
    // The last argument goes with the type of the answer: false with an inserted card, true with
    // one that takes the place of a link.
    expectCard(view, 'https://c.test/', false);
    return exec('bookmark', { type: 'insert', url: 'https://c.test/', title: 'C' });
  },
  'a card of a link': view => {
    select(view, placeOf(view, 'ink'));
    expectCard(view, 'https://a.test/', true);
    return exec('bookmark', { type: 'transform', url: 'https://a.test/', title: 'A' });
  },
  'a dropped file': view => {
    // The place is kept as a range and not as a number, and stays on the view until the answer.
    // The first answer clears it, so a second one finds no drop place.
    (view as ResourceView).dropPlace = keepRange(view, placeOf(view, 'wo '));
    return () => {
      vq().execCommand('resources', { ...file });
      (view as ResourceView).dropPlace = undefined;
    };
  },
  'a chosen file': view => {
    select(view, placeOf(view, 'wo '));
    return exec('resources', { ...file });
  },
  'a paste': view => {
    // The selection runs from "two" to "wo ", so just the "t" is selected when the paste is asked
    // for.
    select(view, placeOf(view, 'two'), placeOf(view, 'wo '));
    return exec('paste', { values: [{ type: 'text/html', value: '<b>P</b>' }] });
  },
  'an uploaded file': () =>
    exec('resources', { action: 'update', hash: 'bb', mime: 'application/pdf', filename: 'b.pdf' }),
  'a file that is gone': () => exec('resources', { action: 'delete', hash: 'bb' }),
  'a language of code': onBlock('codeblock', 'languageselect', { language: 'java' }),
  'a title of code': onBlock('codeblock', 'codeblockSetting', { title: 'T' }),
  'another view of a file': onBlock('file', 'attachmentstatuschanged', { viewAsAttachment: false }),
  'another kind of block': onBlock('ul', 'convertblock', { blockType: 'callout' }),
  'a deleted block': onBlock('codeblock', 'deleteblock', {}),
  'a formula': view => {
    const { state } = view;
    // The common text has no formula, so one is put in before the code, and its place is looked up
    // again after that.
    const formula = state.schema.nodes.mathblock.create({ latex: 'YQ==' });
    view.dispatch(state.tr.insert(placeOf(view, 'codeblock'), formula));
    editByHost(view, placeOf(view, 'mathblock'));
    return exec('mathblock', { type: 'update', latex: 'b' });
  },
  'a picked date': view => {
    // The date is inserted where "last" begins and pushes the word back, so this position is then
    // that of the date.
    const pos = placeOf(view, 'last');
    view.dispatch(view.state.tr.insert(pos, view.state.schema.nodes.date.create({ timestamp: 1 })));
    const pick = makeDatePickedCallback(view, pos);
    return () => pick('date', 2, 'task');
  },
};

const insert = (view: EditorView, pos: number, content: string) =>
  view.dispatch(view.state.tr.insertText(content, pos));
/**
 * These run between request and answer, and look up their places in the note as it is at that
 * moment. Letters before the place and right at it are separate cases, because at the place itself
 * it matters to which side a kept position goes.
 */
const meanwhile: Record<string, (view: EditorView) => unknown> = {
  // With no change in between, this case shows what a timely answer does, and the others are read
  // against it.
  nothing() {},
  'all of it again above': view => view.dispatch(view.state.tr.insert(0, view.state.doc.content)),
  'a line above': view => view.dispatch(view.state.tr.insert(0, view.state.schema.nodes.p.create())),
  'letters before': view => insert(view, placeOf(view, 'two'), 'xyz'),
  'letters at the place': view => insert(view, placeOf(view, 'wo '), 'xyz'),
  'a selected word elsewhere': view => select(view, placeOf(view, 'last'), placeOf(view, 'last') + 4),
  'a split line': view => view.dispatch(view.state.tr.split(placeOf(view, 'wo '))),
  'all deleted to the last line': view => view.dispatch(view.state.tr.delete(0, placeOf(view, 'last') - 1)),
  'a step back': view => {
    // What was deleted comes back by the undo, but a position that was mapped through the deletion
    // doesn't find its old place by mapping alone. The case records what then becomes of the
    // answer.
    view.dispatch(view.state.tr.delete(0, placeOf(view, 'last') - 1));
    undo(view.state, view.dispatch);
  },
  'a read-only note': () => vq().execCommand('active', false),
  "the host's newer text": () =>
    vq().execCommand('content', { content: `<vq-note><div>newer</div>${text}</vq-note>` }),
  'another note': () => {
    // The other note has code and a selected formula too, so an answer that went only by the kind
    // of block or by the selection would find something to change here.
    const view = open('<div>another</div><div style="--vq-codeblock:true;">code</div>');
    const formula = view.state.schema.nodes.mathblock.create({ latex: 'Yw==' });
    view.dispatch(view.state.tr.insert(0, formula));
    // The state is read again after the insertion, since a selection must belong to the current
    // document.
    view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, 0)));
  },
};

test('each late answer does as recorded', { timeout: 300_000 }, async () => {
  const lines: string[] = [];
  for (const [request, ask] of Object.entries(requests)) {
    lines.push('', request);
    for (const [what, change] of Object.entries(meanwhile)) {
      // Each pair of request and change starts from a newly opened note, so no answer meets what
      // an earlier case left.
      const answer = ask(open(text));
      // The view is asked for each time instead of kept, because the change may have opened
      // another note.
      change(getEditorInstance()!.view);
      // This is taken after the change and before the answer, so "-" in the record means that the
      // answer itself changed nothing that is described.
      const before = describeNote(getEditorInstance()!.view.state);
      answer();
      const after = describeNote(getEditorInstance()!.view.state);
      getEditorInstance()!.view.state.doc.check();
      // A host may repeat itself. The second answer gets a line of its own only where it changes
      // the note once more, such as a file put in twice.
      answer();
      const again = describeNote(getEditorInstance()!.view.state);
      lines.push(`  ${what}: ${after === before ? '-' : after}`);
      if (again !== after) lines.push(`    and once more: ${again}`);
    }
  }
  // Eight hex digits, a dash and 27 more signs make the 36 of a UUID, which would differ in each
  // run.
  const steady = lines.join('\n').replace(/[\da-f]{8}-[\da-f-]{27}/g, 'ID');
  await expect(`${steady.trim()}\n`).toMatchFileSnapshot('everyLateAnswer.txt');
});

const selectLocked = (view: EditorView, which: number) => {
  const places: number[] = [];
  view.state.doc.descendants((node, pos) => {
    if (node.type.name === 'crypt') places.push(pos);
  });
  // The index counts the locked texts in document order, so 0 is the first. There must be that
  // many, or no selection can be made.
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, places[which])));
};

/** Slow work of the page itself, on the first or the second of its kind. */
const work: Record<string, (view: EditorView, which: number) => Promise<unknown>> = {
  'a text is being locked'(view, which) {
    // The first work takes "two" and the second "one", which stands above it, so the second can
    // shift the place the first still needs. Both words have three letters, which the fixed length
    // relies on.
    const pos = placeOf(view, ['two', 'one'][which]);
    select(view, pos, pos + 3);
    return lockSelection(view, 'pass', '');
  },
  'a text is being unlocked'(view, which) {
    selectLocked(view, which);
    // Unlocking and showing differ only in the function passed last, which receives the result.
    return unlockSelection(view, 'pass', restoreText);
  },
  'a text is being shown'(view, which) {
    selectLocked(view, which);
    return unlockSelection(view, 'pass', showText);
  },
};

test('slow work of the page does as recorded', { timeout: 300_000 }, async () => {
  const start = open('<div>one</div><div>two end</div><div>a first b second c</div><div>last</div>');
  for (const word of ['first', 'second']) {
    // The place is looked up in each round, because locking the first word has changed the
    // positions behind it. Each lock is awaited before the selection moves on.
    const pos = placeOf(start, word);
    select(start, pos, pos + word.length);
    await lockSelection(start, 'pass', '');
  }
  const { value } = JSON.parse(vq().queryCommandValue('content') as string);
  // The two words are locked once, and the saved markup is then opened for each case, so all cases
  // start from the same locked texts.
  const markup = value.replace(/^.*?<vq-note[^>]*>|<\/vq-note>$/g, '');
  const lines: string[] = [];
  for (const [name, begin] of Object.entries(work)) {
    lines.push('', name);
    // The second work of the same kind runs while the first is still under way. It is added here
    // because it depends on the kind, unlike the other changes.
    const another = { 'and another one': (view: EditorView) => begin(view, 1) };
    for (const [what, change] of Object.entries({ ...meanwhile, ...another })) {
      const view = open(markup);
      // The promise is kept and not awaited, so the change below comes in while the work is going
      // on.
      const done = begin(view, 0);
      const alsoDone = change(view);
      // There is no await since the work began, so this holds the change and whatever the work
      // does at once, but nothing that it does after waiting.
      const before = describeNote(view.state);
      // Most changes return no promise, which Promise.all accepts as already done. If the work
      // rejects, the test fails.
      await Promise.all([done, alsoDone]);
      const after = describeNote(view.state);
      lines.push(`  ${what}: ${after === before ? '-' : after}`);
    }
  }
  // The record says that there is a ciphertext, but not which.
  const steady = lines.join('\n').replace(/ciphertext="[^"]*"/g, 'ciphertext');
  await expect(`${steady.trim()}\n`).toMatchFileSnapshot('everySlowWork.txt');
});

/**
 * The joined text of these blocks is written out again near the end of the test below, and the two
 * have to agree.
 */
const words =
  '<div>one two</div><ul><li>six</li><li>ten</li></ul><table><tr><td>cell</td><td>next</td></tr></table>' +
  '<div style="--vq-callout:true"><p>called</p></div><div>last</div>';

const mimes = ['image/png', 'application/pdf', 'audio/mp3', 'video/mp4'];
/**
 * A name given twice is drawn twice as often: "letter" has 2 chances in 13, "undo" has 1.
 */
const fileSteps = 'letter letter caret insert several drop copy stored stored memo delete undo redo'.split(
  ' ',
);
/**
 * The number runs from 0 to 0.999 and never reaches 1, so multiplied by a length and rounded down
 * it is a valid index: 0.999 of 3 gives 2. The size setting lets rows grow to the full 16 steps
 * instead of staying short.
 */
const fileRow = fc.array(
  fc.tuple(
    fc.constantFrom(...fileSteps),
    fc.nat(999).map(part => part / 1000),
    fc.constantFrom(...mimes),
  ),
  { maxLength: 16, size: 'max' },
);

test('files that come, are stored and go while one writes leave the text, and each shows what was said last', () =>
  fc.assert(
    fc.property(fileRow, done => {
      const view: ResourceView = open(words);
      const text = () => view.state.doc.textContent;
      const files = () => {
        const found: { node: Node; pos: number }[] = [];
        view.state.doc.descendants((node, pos) => {
          if (isInGroup(node, 'resource')) found.push({ node, pos });
        });
        return found;
      };
      const hashes = () => files().map(({ node }) => node.attrs.hash as string);
      const near = (at: number) => {
        // The share of the document becomes a position, which may lie between blocks. The nearest
        // place for a caret is sought forwards, then backwards for positions behind the last text.
        const $pos = view.state.doc.resolve(Math.floor(at * view.state.doc.content.size));
        return (Selection.findFrom($pos, 1, true) ?? Selection.findFrom($pos, -1, true))!;
      };
      const resources = (value: object) => vq().execCommand('resources', value as never);

      // These are the attributes each file has to show, the writer's own memo included. Nothing is
      // ever taken out, since the size also numbers the next file and a deleted file may come back
      // by undo.
      const said = new Map<string, object>();
      /** What the host has told last of each. */
      const told = new Map<string, object>();
      const encoded = (marks: object) => encodeURIComponent(JSON.stringify(marks));
      const expectLatest = () => {
        // Copies share a hash, so each of them has to show the same latest news.
        for (const { node } of files()) expect(node.attrs).toMatchObject(said.get(node.attrs.hash)!);
      };
      const newFile = (mime: string) => {
        // The first file is "h0", the next "h1". The entry is made before the return, which reads
        // it back.
        const hash = `h${said.size}`;
        said.set(hash, { filename: hash, url: `before/${hash}`, reference: `of ${hash}` });
        return { action: 'insert', hash, mime, ...said.get(hash) };
      };
      const store = (hash: string, filename: string) => {
        const news = { filename, filesize: 7, uploadstate: 'uploaded' };
        const mark = [{ time: 1, text: `memo of ${filename}` }];
        // The news is laid over what was said before, so the first url stays expected though the
        // record sends null. In the same way the reference stays expected where the record leaves
        // it out, which it does while the number of files is even.
        said.set(hash, { ...said.get(hash), ...news, marks: encoded(mark) });
        const steps = undoDepth(view.state);
        const reference = said.size % 2 ? `of ${hash}` : undefined;
        const record = { action: 'update', hash, reference, ...news, mark, url: null };
        told.set(hash, record);
        // The command gets a copy, so the kept record can be told again later just as it was.
        resources(structuredClone(record));
        // News from the host must add no step to the history, or the writer's next undo would take
        // back the news instead of the writing.
        expect(undoDepth(view.state)).toBe(steps);
      };

      for (const [what, at, mime] of done) {
        // The transaction belongs to the state before the step, so it can be dispatched only as
        // long as nothing else has changed the note.
        const [before, present, { tr }] = [text(), hashes(), view.state];
        // One of all files so far is chosen, also of those no longer in the note: of three files,
        // 0.5 gives "h1". Before the first file it is "h0", which nothing has, so a deletion then
        // expects no change.
        const one = `h${Math.floor(at * said.size)}`;
        let expected = present;
        if (what === 'caret') view.dispatch(tr.setSelection(near(at)));
        else if (what === 'letter') view.dispatch(tr.insertText('x', near(at).from));
        else if (what === 'undo') undo(view.state, view.dispatch);
        else if (what === 'redo') redo(view.state, view.dispatch);
        else if (what === 'stored' && said.size) store(one, `${one} ${at}`);
        else if (what === 'memo' && present.includes(one)) {
          const marks = encoded([{ time: 2, text: `own ${at}` }]);
          said.set(one, { ...said.get(one), marks });
          // All copies are changed in one transaction. Setting an attribute moves nothing, so the
          // positions found before stay right.
          for (const { node, pos } of files())
            if (node.attrs.hash === one) tr.setNodeAttribute(pos, 'marks', marks);
          // The memo is kept out of the history, so no undo brings back the older one while the
          // newer is expected.
          view.dispatch(tr.setMeta('addToHistory', false));
          // The host tells again what it has told before that.
          if (told.has(one)) resources(structuredClone(told.get(one)!));
          // The repeated record still carries the older memo and must not replace the writer's
          // own. Only a newly stored one does that.
          for (const { node } of files()) if (node.attrs.hash === one) expect(node.attrs.marks).toBe(marks);
        } else if (what === 'delete') {
          resources({ action: 'delete', hash: one });
          // Deleting goes by hash and takes every copy, not just one.
          expected = present.filter(hash => hash !== one);
        } else if (what === 'copy' && present.length) {
          const { node } = files()[Math.floor(at * present.length)];
          view.dispatch(tr.insert(tr.doc.content.size, node));
          expected = [...present, node.attrs.hash];
        } else if (what === 'drop') {
          // The place is set only around the command, so later insertions go to the caret again.
          view.dropPlace = keepRange(view, near(at).from);
          const file = newFile(mime);
          resources(file);
          view.dropPlace = undefined;
          expected = [...present, file.hash];
        } else if (what === 'insert' || what === 'several') {
          // The first call has already enlarged the map when the second runs, so the two files get
          // different hashes.
          const added = what === 'insert' ? [newFile(mime)] : [newFile(mime), newFile('text/plain')];
          resources(added);
          expected = [...present, ...added.map(({ hash }) => hash)];
          // What is typed next stands behind them.
          const last = files().find(({ node }) => node.attrs.hash === added.at(-1)!.hash)!;
          expect(view.state.selection.empty && view.state.selection.from > last.pos).toBe(true);
        }
        view.state.doc.check();
        // How much one undo or redo covers depends on how the history has grouped the steps, so
        // after these only the tree is checked here.
        if (what === 'undo' || what === 'redo') continue;
        // Both lists are sorted, so where a file lands isn't compared, but how often each hash
        // occurs is.
        expect(hashes().sort()).toEqual(expected.sort());
        expect(text().length).toBe(before.length + Number(what === 'letter'));
        if (what !== 'letter') expect(text()).toBe(before);
      }
      expectLatest();
      // Undone steps are brought back first, so what is noted next is the end of the whole
      // history, to which the last redo must return.
      while (redoDepth(view.state)) redo(view.state, view.dispatch);
      const [written, shown] = [text(), hashes()];
      while (undoDepth(view.state)) undo(view.state, view.dispatch);
      expect([text(), hashes()]).toEqual(['one twosixtencellnextcalledlast', []]);
      // The host stores them all the same, and they may come back.
      for (const hash of said.keys()) store(hash, `${hash} stored`);
      while (redoDepth(view.state)) redo(view.state, view.dispatch);
      // Here the hashes are not sorted, so the files must also return in their old order.
      expect([text(), hashes()]).toEqual([written, shown]);
      expectLatest();
    }),
    { numRuns: 60 },
  ));
