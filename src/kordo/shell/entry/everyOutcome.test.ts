/**
 * What each key, command and paste makes of each kind of place, as it stands in `everyOutcome.txt`. Where a change is
 * meant, `-u` writes the record anew: its difference shows what else it has changed.
 */
import { redo, undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { beforeEach, expect, test, vi } from 'vitest';
import { caretPlaces } from '../../../common/testing/caretPlaces';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { markerSummaryCodec } from '../../base/schema/markerSummaryCodec';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { describeNote } from '../testing/describeNote';
import { values } from '../testing/everyPlace';
import { showDoc, testInOpenNote, vq } from '../testing/startPage';

testInOpenNote();

const code = (text: string) => `<div style="--vq-codeblock:true;">${text}</div>`;
/**
 * The text may close and reopen the paragraph itself: 'one</p><p>two' fills a single quote with
 * two lines. A callout works the same way, while a code block takes its lines as plain line ends.
 */
const quote = (text: string) => `<div style="--vq-blockquote:true"><p>${text}</p></div>`;
const callout = (text: string) => `<div style="--vq-callout:true"><p>${text}</p></div>`;
const row = (...cells: string[]) => `<tr>${cells.map(text => `<td>${text}</td>`).join('')}</tr>`;

/** As shared notes have it. No stored note does. */
const commented = (text: string) =>
  `<span class="vq-comment-text" thread-id="c" thread-status="0">${text}</span>`;

/** "|" stands for the caret, two for the ends of a selection, which "*" makes one of cells. */
const notes = [
  '<ul><li>o|ne</li><li>t|wo</li><ul><li>three</li></ul></ul>',
  '<ul style="--vq-todo:true;"><li style="--vq-checked:true;">one</li><ul><li>|two</li></ul></ul>',
  '<ul><li>one</li></ul><div>t|wo</div><ul><li>th|ree</li></ul>',
  '<div>one</div><div>tw|o</div><div>three</div>',
  '<div>one</div><div>|two</div><div>three</div>',
  '<div>one</div><div>two|</div><div>three</div>',
  '<div>one</div><div>|</div><div>three</div>',
  '<div>|</div>',
  '<div>a<b>b|c</b>d <i>|e</i></div>',
  '<div>a <a href="http://a.test/">li|nk</a> b</div>',
  '<div>o|ne</div><h2>tw|o</h2>',
  '<div style="text-align: center;">o|ne</div><div>t|wo</div>',
  '<h1>|one</h1><div>two</div>',
  '<div>one</div><h2>two|</h2><h3>three</h3>',
  '<ul><li>one</li><li>|two</li><li>three</li></ul>',
  '<ul><li>one</li><li>t|wo</li><ul><li>three</li></ul><li>four</li></ul>',
  '<ul><li>one</li><ul><li>two|</li></ul><li>three</li></ul><div>four</div>',
  '<ol><li>one</li><li>|</li><li>three</li></ol>',
  '<ol><li><div>one</div><div>|two</div></li><li>three</li></ol>',
  '<div>o|ne</div><ul><li>two</li><li>th|ree</li></ul>',
  '<ul><li>o|ne</li></ul><ol><li>t|wo</li></ol><div>three</div>',
  '<div><vq-todo checked="true"/>one</div><div><vq-todo checked="false"/>t|wo</div>',
  '<div><vq-todo checked="false"/>|</div><div>two</div>',
  `<div>one</div>${quote('|two</p><p>three')}<div>four</div>`,
  `${quote('one</p><p>tw|o')}<div>th|ree</div>`,
  `<div>one</div>${callout('two</p><p>|')}<div>four</div>`,
  `<div>one</div>${code('two\n th|ree')}<div>four</div>`,
  `<div>o|ne</div>${code('two\nth|ree')}<div>four</div>`,
  `<div>one</div><table>${row('a|b', 'c')}${row('d', 'e')}</table><div>two</div>`,
  `<table>${row('a', '|b*')}${row('c', 'd|')}</table><div>two</div>`,
  `<div>o|ne</div><table>${row('a', 'b')}</table><div>t|wo</div>`,
  `<table>${row('<ul><li>a</li><li>|b</li></ul>', 'c')}</table><div>|two</div>`,
  '<div>one</div><hr /><div>|two</div>',
  '<div>one</div><vq-media hash="aa" type="image/png" width="10" height="10"></vq-media><div>|two</div>',
  `<table style="--vq-type:smarttable; --vq-headInfos:[{&quot;text&quot;:&quot;A&quot;},{&quot;text&quot;:&quot;B&quot;}];"><thead><tr style="--vq-compatible:true"><td>A</td><td>B</td></tr></thead><tbody>${row('a|b', 'c')}${row('d', 'e')}</tbody></table><div>two</div>`,
  '<table><tr><td colspan="2">a|b</td></tr><tr><td>c</td><td>d</td></tr></table><div>two</div>',
  `<table>${row('<vq-todo checked="false"/>|a*', 'b')}${row('<vq-todo checked="true"/>c|', 'd')}</table>`,
  '<ul><li>one</li></ul><div>t|wo</div><ul><li>three</li></ul>',
  '<ol><li>one</li></ol><div>|</div><ol style="list-style-type: lower-alpha;"><li>three</li></ol>',
  `${quote('one')}<div>|two</div>${callout('three')}`,
  '<div style="margin-left: 40px;">one</div><div style="margin-left: 40px;">|</div>',
  `<div>a${commented('b|c')}d</div><div>e</div>`,
  `<div>o${commented('n|e')}</div><ul><li>${commented('t|wo')}</li></ul>`,
  `<div>one</div><div>${commented('|two <a href="http://a.test/"><b>three</b></a>')}</div>`,
  `<div>one ${commented('two|')}</div><div>${commented('three')}</div>`,
  // Places in the first of several lines that something holds.
  ...['o|ne', 'one|', '|one|'].map(
    first => `<ol><li><div>${first}</div><div>two</div></li><li>three</li></ol><div>four</div>`,
  ),
  `${quote('one|</p><p>two')}<div>three</div>`,
  `${callout('|one|</p><p>two')}<div>three</div>`,
  `<table>${row('<div>one|</div><div>two</div>', 'c')}</table><div>three</div>`,
];

const read = (markup: string) => {
  // The schema is that of the running editor, so an editor has to be open before any markup is
  // read.
  const { schema } = getEditorInstance()!.view.state;
  return generateNoteDoc(`<vq-note>${markup}</vq-note>`, schema);
};

/**
 * Reads the markup twice: once with its bars, to learn where they stand, and once without, for the
 * document that is shown. The positions found in the first reading are corrected so that they hold
 * in the second.
 */
function open(markup: string) {
  const bars: number[] = [];
  read(markup.replace('*', '')).descendants((node, pos) => {
    // Each bar found so far takes up one position that the shown document lacks, so that many are
    // taken off. In '<div>o|ne</div><h2>tw|o</h2>', with both blocks directly in the document, the
    // first bar is at 1 + 1 = 2. The second is at 7 + 2 = 9, less one bar, which gives 8, just
    // after "tw" once the first bar is gone.
    for (const { index } of node.text?.matchAll(/\|/g) ?? []) bars.push(pos + index - bars.length);
  });
  // A bar alone between two tags becomes a line break, so that '<div>|</div>' is read as a line
  // with nothing in it. This has to come before the other bars are dropped, as afterwards such a
  // place can't be told from any other.
  const doc = read(markup.replace('*', '').replace(/>\|</g, '><br /><').replaceAll('|', ''));
  // With a single bar the head falls back to the anchor, which makes a caret. With two, the anchor
  // is the earlier one, so selections run forward.
  const [anchor, head = anchor] = bars;
  // A cell selection is made from the positions just before its cells. Depth 3 is the cell only
  // where the table lies directly in the note: table 1, row 2, cell 3.
  const cell = (pos: number) => doc.resolve(pos).before(3);
  const selection = markup.includes('*')
    ? CellSelection.create(doc, cell(anchor), cell(head))
    : TextSelection.create(doc, anchor, head);
  const view = showDoc(doc, selection);
  view.focus();
  return view;
}

/**
 * The third entry does two things: it sets the modifier on the event, and its property name
 * becomes part of the action's name.
 */
const keys: [key: string, keyCode: number, more?: KeyboardEventInit][] = [
  ['Enter', 13],
  ['Enter', 13, { shiftKey: true }],
  ['Enter', 13, { ctrlKey: true }],
  ['Backspace', 8],
  ['Delete', 46],
  ['Tab', 9],
  ['Tab', 9, { shiftKey: true }],
];

const pastes: Record<string, [string, string]> = {
  lines: ['text/plain', 'x\ny'],
  word: ['text/html', '<b>x</b>'],
  list: ['text/html', '<ul><li>x</li><li>y</li></ul>'],
  heading: ['text/html', '<h1>x</h1><p>y</p>'],
  table: ['text/html', '<table><tr><td>x</td><td>y</td></tr><tr><td>z</td><td></td></tr></table>'],
  code: ['text/html', '<pre>x\ny</pre>'],
  link: ['text/html', '<a href="http://x.test/">x</a>'],
  blanks: ['text/html', '<p> x <b> y</b>\n z </p>'],
};

/**
 * Both tests draw on this table. The order in which entries are added is the order of the lines in
 * the record, so moving a block of them rewrites the record. Each action looks up the editor only
 * when it is called.
 */
const actions: Record<string, () => unknown> = {};
// The names come out as 'shiftKey Enter' or 'ctrlKey Enter', and trimming leaves plain 'Enter'
// where there is no modifier. The table of written text further down looks actions up by these
// names, so both must change together.
for (const [key, keyCode, more = {}] of keys)
  actions[`${Object.keys(more).join('')} ${key}`.trim()] = () => {
    const { view } = getEditorInstance()!;
    const event = new KeyboardEvent('keydown', { key, keyCode, bubbles: true, cancelable: true, ...more });
    view.dom.dispatchEvent(event);
  };
// Goes the way of typed text: the plugins are asked first, and the letter is put in here only if
// none of them takes it. Inserting it directly would pass over whatever they do on input.
actions['a letter'] = () => {
  const { view } = getEditorInstance()!;
  const { from, to } = view.state.selection;
  const usual = () => view.state.tr.insertText('x', from, to);
  if (!view.someProp('handleTextInput', take => take(view, from, to, 'x', usual))) view.dispatch(usual());
};
for (const [name, [type, value]] of Object.entries(pastes))
  actions[`paste ${name}`] = () => vq().execCommand('paste', { values: [{ type, value }] } as never);
/**
 * Runs the command at once and turns its JSON answer into the argument of a paste. If the command
 * answers with nothing, both values are undefined.
 */
const copied = (name: 'copy' | 'cut') => {
  const { html, plain } = JSON.parse((vq().execCommand(name) as string) || '{}');
  return {
    values: [
      { type: 'text/html', value: html },
      { type: 'text/plain', value: plain },
    ],
  } as never;
};
// The argument is worked out before the paste is called, so the cut is over by then and the paste
// lands where the cut has left the selection.
actions['cut and paste'] = () => vq().execCommand('paste', copied('cut'));
actions['copy to the end'] = () => {
  const { view } = getEditorInstance()!;
  if (view.state.selection.empty) return;
  // Has to be copied before the selection moves: at the end of the note there is only a caret, and
  // the selected text would be lost to the copy.
  const content = copied('copy');
  view.dispatch(view.state.tr.setSelection(Selection.atEnd(view.state.doc)));
  vq().execCommand('paste', content);
};
const commands = `
  bold superscript code highlight fontsize uppercase removeformat createlink unlink
  heading justifycenter lineheight indent outdent insertorderedlist insertunorderedlist inserttodolist inserttodo
  controltodos blockquote callout codeblock inserthorizontalrule date inserttable insertsmarttable delete cut replace
  inserttablecol inserttablerow deletetable deletetablecol deletetablerow mergecells
  tablealign tablecellcolor
  insertsmarttablecol insertsmarttablerow deletesmarttable deletesmarttablecol deletesmarttablerow
  smarttablecellcolor
`;
for (const name of commands.trim().split(/\s+/))
  actions[name] = () => vq().execCommand(name as never, values[name] as never);

/** Without what is new each time, and what reading completes. */
const save = (doc: Node) =>
  getVQML(doc, doc.type.schema).replace(
    /^.*?<vq-note[^>]*>|<\/vq-note>$| style=""| style="other-props:[^"]*"|other-props:[^;"]*;| --vq-blockId:[^;]*;| rev="vq_rl_none"| width="\d+px"|width:\d+px;/g,
    '',
  );

/**
 * The answers to these make up the "?" line under each note in the record. They are asked of
 * whichever note is open at that moment.
 */
const asked =
  'bold code heading blockquote callout codeblock insertorderedlist createlink unlink hasselection count plainContent aiformatrequest'.split(
    ' ',
  );
/** Of a place, without what is as anywhere. */
const answers = () =>
  asked
    .map(name => [name, vq().queryCommandValue(name as never)] as const)
    .filter(([, answer]) => !['false', 'none', 'p'].includes(String(answer)))
    .map(([name, answer]) => `${name} ${answer}`)
    .join(', ');

/**
 * Disagreements are gathered here instead of thrown, so that one run shows them together. The list
 * is emptied before each test.
 */
let faults: string[] = [];
beforeEach(() => {
  // With the clock standing still, what is written from the present time is the same in each run
  // and can be compared with the record.
  vi.setSystemTime(new Date('2026-01-02T03:04:05Z'));
  faults = [];
});

/** Also with what isn't saved, like comments. */
const whole = (doc: Node) => `${save(doc)}\n   ${doc}`;

/** What it makes of the note, and that this is saved and told as it is, taken back and done again. */
function outcome(note: string, name: string): string {
  const view = open(note);
  const start = view.state;
  const before = describeNote(start);
  // The question about changes further down must be answered for this action alone, so the count
  // starts anew after the note has been opened and before the action runs.
  vq().queryCommandValue('changes', { action: 'reset' } as never);
  actions[name]();
  const after = describeNote(view.state);
  // An action that leaves the description as it was gives an empty string, and none of the checks
  // below are made for it.
  if (after === before) return '';
  const { doc } = view.state;
  // Throws if the document breaks its schema, which ends the test at once, unlike the differences
  // gathered below.
  doc.check();
  const [stored, saved] = [save(start.doc), save(doc)];
  const expectSame = (what: string, is: string, expected: string) => {
    if (is !== expected) faults.push(`${before} ${name}, ${what}:\n   ${is}\n   ${expected}`);
  };
  // Of a comment a bare span is stored, which isn't read.
  if (!saved.includes('<span>')) expectSame('read again', save(read(saved)), saved);
  // Cutting something and pasting it in the same place has to give the stored note back.
  if (name === 'cut and paste') expectSame('back', saved, stored);
  const { contentChanged } = JSON.parse(vq().queryCommandValue('changes') as string);
  expectSame('told', String(contentChanged), String(saved !== stored));
  // Where only the selection or something unsaved has changed, the action may have left no step in
  // the history, so undo and redo aren't tried.
  if (saved === stored) return after;
  undo(view.state, view.dispatch);
  // Cut and paste are two commands, so a single undo need not lead back to the start.
  if (name !== 'cut and paste') expectSame('undone', whole(view.state.doc), whole(start.doc));
  redo(view.state, view.dispatch);
  // Documents are never changed in place, so the one kept from before the undo still shows what
  // the action had made.
  expectSame('redone', whole(view.state.doc), whole(doc));
  return after;
}

/**
 * The variants that strip letters drop only the first run of them and keep the bar: '|two' becomes
 * '|', but 'on|e' becomes '|e'. The last two ignore the text and so have no place for a caret.
 */
const blocks: ((text: string) => string)[] = [
  text => `<div>${text}</div>`,
  text => `<div>${text.replace(/[a-z]+/, '')}</div>`,
  text => `<h2>${text}</h2>`,
  text => `<h2>${text.replace(/[a-z]+/, '')}</h2>`,
  text => `<ul><li>${text}</li></ul>`,
  text => `<ul><ul><li>${text}</li></ul></ul>`,
  text => `<ol><li>${text}</li></ol>`,
  text => `<ul style="--vq-todo:true;"><li style="--vq-checked:true;">${text}</li></ul>`,
  quote,
  callout,
  code,
  text => `<table>${row(text)}</table>`,
  () => '<hr />',
  () => '<vq-media hash="aa" type="image/png"></vq-media>',
];

// In one turn: nothing that is fetched or drawn later comes between.
test('each outcome is as recorded', { timeout: 600_000 }, async () => {
  const lines: string[] = [];
  for (const note of notes) {
    // The note is opened while this list is being built, before the answers are asked for, so they
    // are about this note. The order of the three entries matters for that.
    lines.push('', describeNote(open(note).state), `  ? ${answers()}`);
    for (const name of Object.keys(actions)) {
      // The note is opened afresh for each action, so none of them meets what another has left.
      // Actions without effect get no line here, while the pairs below are written down in any
      // case.
      const after = outcome(note, name);
      if (after) lines.push(`  ${name}: ${after}`);
    }
  }
  lines.push('');
  // Puts each kind of block before each kind, itself included. With 14 kinds and three actions
  // that is 588 notes, of which 480 are tried.
  for (const first of blocks)
    for (const second of blocks)
      for (const [name, note] of [
        ['Backspace', first('one') + second('|two')],
        ['Delete', first('one|') + second('two')],
        ['delete', first('on|e') + second('t|wo')],
      ]) {
        // A rule or a media block holds no bar, so the place may be missing. Deleting across the
        // border needs both bars, as with one it would start from a mere caret.
        if (!note.includes('|') || (name === 'delete' && !/\|.*\|/s.test(note))) continue;
        const before = describeNote(open(note).state);
        lines.push(`${name} in ${before}: ${outcome(note, name)}`);
      }
  // Comes before the record is compared: if there are faults the test ends here, and even with
  // `-u` the record isn't written anew from a faulty run.
  expect(faults).toEqual([]);
  await expect(`${lines.join('\n').trim()}\n`).toMatchFileSnapshot('everyOutcome.txt');
});

const summary = markerSummaryCodec.encode({ bookFragment: { guid: 'g', pageNum: 1 } });
const paragraphs = (lines: string[]) => lines.map(line => `<div>${line}</div>`).join('');
/**
 * Each entry puts the same lines into another kind of holder. Where the holder has room for it, a
 * neighbour follows inside it, so that an effect spilling over from the lines shows up there.
 */
const containers: Record<string, (lines: string[]) => string> = {
  item: lines => `<ol><li>${paragraphs(lines)}</li><li>next</li></ol>`,
  'nested item': lines => `<ul><li>above</li><ul><li>${paragraphs(lines)}</li></ul><li>next</li></ul>`,
  'to-do': lines => `<ul style="--vq-todo:true;"><li>${paragraphs(lines)}</li><li>next</li></ul>`,
  quote: lines => quote(lines.join('</p><p>')),
  callout: lines => callout(lines.join('</p><p>')),
  code: lines => code(lines.join('\n')),
  cell: lines => `<table>${row(paragraphs(lines), 'next')}</table>`,
  // Nothing encloses these lines: what makes them one passage is the summary that each of them
  // carries.
  passage: lines => lines.map(line => `<div style="--vq-summary:${summary};">${line}</div>`).join(''),
};

/** What takes the place of the selected text. */
const written: Record<string, string> = {
  Enter: '\n',
  'shiftKey Enter': '\n',
  'a letter': 'x',
  cut: '',
  'paste lines': 'x\ny',
  'paste word': 'x',
  'paste list': 'xy',
  'paste heading': 'xy',
};
/**
 * These and the arranging ones below must keep the text whole, selected part included. They differ
 * in how far around the selection they may reach.
 */
const formatting = ['bold', 'fontsize', 'justifycenter'];
const arranging =
  'Tab,shiftKey Tab,insertunorderedlist,insertorderedlist,inserttodolist,indent,outdent'.split(',');

/** Each line with all that it stands in. */
function linesOf(doc: Node): string[] {
  const lines: string[] = [];
  doc.descendants((node, pos) => {
    if (!node.isTextblock) return;
    const $pos = doc.resolve(pos + 1);
    // Names the nodes from the outermost one down to the text block itself. The document at depth
    // 0 is left out.
    const around = Array.from({ length: $pos.depth }, (_, depth) => $pos.node(depth + 1).type.name).join('>');
    const { textAlign, summary } = node.type.name === 'codeblock' ? {} : node.attrs;
    const text = node.children.map(
      ({ text, marks }) => `${marks.map(({ type }) => `<${type.name}>`).join('')}${text}`,
    );
    // A block with line ends inside, such as code, counts as several lines. Everything up to the
    // first colon describes where the line stands, and `textOf` cuts it off there, so nothing
    // before it may contain a colon.
    for (const line of text.join('').split('\n')) lines.push(`${around} ${textAlign} ${!!summary}:${line}`);
  });
  return lines;
}

/** Lines that have nothing don't count. */
const textOf = (lines: string[]): string =>
  lines
    .map(line => line.replace(/^.*?:|<.*?>| /g, ''))
    .join('\n')
    .replace(/\n+/g, '\n')
    .trim();

test.each(Object.entries(containers))(
  'text stays whole and in order, and other lines as they are: %s',
  { timeout: 300_000 },
  (_, hold) => {
    const wrong: string[] = [];
    for (const lines of caretPlaces) {
      const note = `<div>first</div>${hold(lines)}<div>last</div>`;
      // Here the bars stay in the text, so that the lines they stand in can be found. What is
      // expected is worked out from this reading, not from the open editor.
      const marked = linesOf(read(note));
      const isSelected = (line: string) => line.includes('|');
      // In a quote, 'a|b' gives the head 'first\na' and the tail 'b\nlast' with nothing selected
      // between them. 'a|b|c' leaves 'b' as the selected part.
      const [head, ...selected] = textOf(marked).split('|');
      const tail = selected.pop()!;
      for (const name of [...Object.keys(written), 'Backspace', 'Delete', ...formatting, ...arranging]) {
        // The editor of code does this by itself.
        if (hold === containers.code && name === 'shiftKey Enter') continue;
        let above = marked.findIndex(isSelected);
        // Counts the lines after the last one with a bar. For the lines first, a|b, c and last,
        // one lies above and two lie below.
        let below = marked.length - 1 - marked.findLastIndex(isSelected);
        // Backspace and Delete write nothing. With a mere caret inside a line the text is expected
        // to stay as it is, since a key event sent by script sets off no editing by the browser
        // itself.
        let expected = [head + (written[name] ?? '') + tail];
        // At the edges of a line, it may join the one beside it.
        const isAtEdge =
          !selected.length &&
          ((name === 'Backspace' && head.endsWith('\n')) || (name === 'Delete' && tail.startsWith('\n')));
        if (isAtEdge) expected.push(head.slice(0, -1) + tail, head + tail.slice(1));
        if ([...formatting, ...arranging].includes(name)) expected = [head + selected.join('') + tail];
        // It writes blanks over a part of a line.
        if (name === 'Tab') expected.push(head + tail);
        // These may change the neighbours too, by making a list of them for instance, so only the
        // first and the last line of the note must stay as they were.
        if (arranging.includes(name)) above = below = 1;
        else if (isAtEdge && name === 'Delete') below--;
        else if (isAtEdge) above--;
        const view = open(note);
        const before = linesOf(view.state.doc);
        actions[name]();
        // The action may add or remove lines, so those below are counted from the end of each list
        // when the two are compared.
        const after = linesOf(view.state.doc);
        // Whether pasted blocks join the lines around them is up to these.
        const lineEnds = written[name] === 'xy' ? /\n+/g : /\n(?=\n)/g;
        // Joining head and tail can leave doubled line ends that `textOf` has already removed on
        // the other side. If a whole line is cut, 'first\n' and '\nlast' make 'first\n\nlast',
        // which has to match 'first\nlast'.
        const isExpected = (text: string) =>
          text.replace(lineEnds, '') === textOf(after).replace(lineEnds, '');
        if (
          !expected.some(isExpected) ||
          before.slice(0, above).join() !== after.slice(0, above).join() ||
          before.slice(before.length - below).join() !== after.slice(after.length - below).join()
        )
          wrong.push(`${name} in ${lines.join(' / ')}: ${describeNote(view.state)}`);
      }
    }
    expect(wrong).toEqual([]);
  },
);
