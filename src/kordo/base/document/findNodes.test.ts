/*
 * Tests the searches for nodes and marks, the trimming and mapping of ranges, the rules for drops,
 * and VirtualView, which gathers several commands into one transaction. They share a tiny schema
 * and builders that turn strings and nodes into documents, so that expected positions can be
 * counted by hand: entering or leaving a block takes one position, and so does each letter. The
 * VirtualView tests also need a view, which a helper makes from a state and a dispatch function.
 */
import { type Node, Schema } from 'prosemirror-model';
import { EditorState, Plugin, SelectionRange, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { describe, expect, it, vi } from 'vitest';
import { canDropSlice } from '../../tables/shared/moving/dropRules';
import { VirtualView } from '../../tables/shared/moving/VirtualView';
import { commonMarkAttr, markExtentAt, rangesAllHaveMark } from './findMarks';
import { findAncestorPos, findDescendants, findInRange, unwrapSlice } from './findNodes';
import { changedRanges, trimSelectionRange } from './selectionRanges';

const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    p: { group: 'block', content: 'inline*' },
    box: { group: 'block', content: 'block+' },
    cell: { group: 'block', content: 'block+' },
    hr: { group: 'block' },
    text: { group: 'inline' },
  },
  marks: { colour: { attrs: { value: {} } }, bold: {}, link: { attrs: { href: {} } } },
});
type Content = string | Node | (string | Node)[];
/**
 * Takes a string, a node or a list of both. An empty string would throw, since ProseMirror has no
 * empty text nodes: a block without text needs an empty list.
 */
const build = (type: string) => (content: Content) =>
  schema.node(
    type,
    null,
    [content].flat().map(part => (typeof part === 'string' ? schema.text(part) : part)),
  );
const [doc, p, box, cell] = ['doc', 'p', 'box', 'cell'].map(build);
const range = (of: Node, from: number, to: number) => ({ $from: of.resolve(from), $to: of.resolve(to) });

describe('finding nodes', () => {
  it('shows only the part of a text that lies inside the range', () => {
    const seen: unknown[] = [];
    const found = findInRange(
      range(doc([p('hello world'), p('next')]), 7, 16),
      node => node.isText && seen.push(node.text) > 0,
    );
    // The first text begins at 1, so the range from 7 cuts off "hello ". The second runs from 14
    // to 18, past the range's end at 16, and is still seen whole: only text that begins before the
    // range is cut.
    expect(seen).toEqual(['world', 'next']);
    expect(found.map($pos => $pos.pos)).toEqual([7, 14]);
  });

  it('resolves no place of what it doesn’t look for, which takes long in a long note', () => {
    const note = doc(Array.from({ length: 50 }, () => p('line')));
    // Made before the spy is set, since it resolves both ends itself. The range starts at depth 0,
    // so the search for an ancestor has nothing to resolve either.
    const all = range(note, 0, note.content.size);
    const resolve = vi.spyOn(note, 'resolve');
    findInRange(all, () => false);
    expect(resolve).not.toHaveBeenCalled();
  });

  it('puts the ancestor of the start first, and refuses positions of two documents', () => {
    const note = doc([box(p('one')), p('two')]);
    const found = findInRange(range(note, 3, 10), node => node.isBlock && node.type.name !== 'p');
    // The box begins at 0, before the range, so the walk through the range passes it over. It is
    // found only by the search upwards from 3, which goes on past the p because false, unlike
    // null, doesn't end it.
    expect(found.map($pos => $pos.pos)).toEqual([0]);
    const elsewhere = { $from: note.resolve(1), $to: doc(p('x')).resolve(1) };
    expect(() => findInRange(elsewhere, () => true)).toThrow(
      'Range positions are not resolved from the same root',
    );
  });

  it('ends the search for an ancestor at an empty answer', () => {
    const note = doc(box(cell(p('deep'))));
    const $pos = note.resolve(4);
    const answers: Record<string, boolean | null> = { p: false, cell: null, box: true };
    // The search goes up from p to cell to box. The null at the cell ends it, though the box would
    // match; with false there it reaches the box at 0.
    expect(findAncestorPos($pos, node => answers[node.type.name])).toBeNull();
    answers.cell = false;
    expect(findAncestorPos($pos, node => answers[node.type.name])?.pos).toBe(0);
  });

  it("doesn't look for descendants inside a match", () => {
    const note = doc([box([p('a'), box(p('b'))]), box(p('c'))]);
    // The first box is 10 long, so the second begins at 10. The box nested in the first, at 4, is
    // missing because a match isn't searched inside.
    expect(findDescendants(note, node => node.type.name === 'box').map($pos => $pos.pos)).toEqual([0, 10]);
  });

  it('takes off wrappers that are open on both sides', () => {
    const note = doc(box([p('ab'), p('cd')]));
    // With true the slice keeps the box around both paragraphs and is open by 2 on each side.
    // Taking off the box leaves two children, where unwrapping stops, and an opening of 1.
    const { slice, extraContext } = unwrapSlice(note.slice(3, 8, true));
    expect([slice.content.childCount, slice.openStart, extraContext.map(type => type.name)]).toEqual([
      2,
      1,
      ['box'],
    ]);
  });

  it.each([
    [{ allowedDropNodes: 'all' }, true, true],
    [{ blockedDropNodes: 'all' }, false, false],
    [{ blockedDropNodes: 'hr' }, false, false],
    [{ blockedDropNodes: 'box' }, true, false],
    [{ allowedDropNodes: 'file,hr' }, false, true],
    [{ allowedDropNodes: 'p,hr,text' }, true, false],
    [{}, true, false],
  ])('decides a drop by %j', (rules, forNodes, forFiles) => {
    // The slice holds a p with text and an hr. The list "file,hr" lacks the first two and refuses
    // it, "p,hr,text" names all three, and a blocked "hr" is enough to refuse the whole.
    expect(canDropSlice(doc([p('a'), schema.node('hr')]).slice(0, 4), rules)).toBe(forNodes);
    expect(canDropSlice(null, rules)).toBe(forFiles);
  });
});

describe('trimSelectionRange', () => {
  // The texts stand at 1 to 4, 7 to 10, 12 to 15 and 18 to 21. A start at 15 thus has the closings
  // of a p and of the box to pass before it comes to 17.
  const note = doc([p('one'), box([p('two'), p('six')]), p('end')]);
  it.each([
    ['an end at the start of the next block', 2, 7, 2, 4],
    ['a start at the end of a block', 4, 9, 5, 9],
    ['a start at the end of nested blocks', 15, 19, 17, 19],
    ['a caret', 4, 4, 4, 4],
    ['a range between two blocks', 4, 7, 4, 5],
  ])('moves %s', (_, from, to, trimmedFrom, trimmedTo) => {
    const { $from, $to } = range(note, from, to);
    const trimmed = trimSelectionRange(new SelectionRange($from, $to));
    expect([trimmed.$from.pos, trimmed.$to.pos]).toEqual([trimmedFrom, trimmedTo]);
  });

  it('comes to an end when nothing but closings follow', () => {
    // Between 3 and 5 stand only the closings of the p and the box, and 5 is the last position of
    // the document: no further block follows at which a search could stop.
    const { $from, $to } = range(doc(box(p('x'))), 3, 5);
    expect(trimSelectionRange(new SelectionRange($from, $to)).$to.pos).toBe(5);
  });
});

describe('marks', () => {
  const coloured = (text: string, value?: string) =>
    schema.text(text, value ? [schema.mark('colour', { value })] : []);
  // The range leaves out the opening and closing of the paragraph, so it covers exactly the given
  // texts.
  const common = (...texts: Node[]) => {
    const note = doc(p(texts));
    return commonMarkAttr([range(note, 1, note.content.size - 1)], schema.marks.colour, 'value');
  };

  it('reports an attribute only when all text shares it', () => {
    const bold = schema.text('c', [schema.mark('bold')]);
    expect(common(coloured('a', 'red'), coloured('b'))).toBeNull();
    // Undefined and null differ here: no text has a colour, so they agree on having none, while
    // null above says that they disagree.
    expect(common(coloured('a'), bold)).toBeUndefined();
    expect(
      common(
        schema.text('a', [schema.mark('colour', { value: 'red' }), schema.mark('bold')]),
        coloured('b', 'red'),
      ),
    ).toBe('red');
    // A caret covers no text, and without text the answer is false rather than true for want of a
    // counterexample.
    expect(rangesAllHaveMark([range(doc(p('x')), 1, 1)], schema.marks.bold)).toBe(false);
  });

  it('finds the whole link around a caret, bold words in it included', () => {
    // Makes a new mark at each call. The two parts still count as one link because marks are
    // compared by type and attributes, not by identity.
    const link = () => schema.mark('link', { href: '#' });
    const note = doc(
      p(['to ', schema.text('the ', [link()]), schema.text('page', [schema.mark('bold'), link()]), ' go']),
    );
    // The link covers "the " from 4 to 8 and "page" from 8 to 12, two text nodes because only one
    // is bold.
    expect(markExtentAt(note.resolve(6), schema.marks.link)).toMatchObject({ from: 4, to: 12 });
    expect(markExtentAt(note.resolve(2), schema.marks.link)).toBeNull();
  });
});

describe('VirtualView', () => {
  const start = (plugins: Plugin[] = []) => {
    const sent: number[] = [];
    const view = {
      state: EditorState.create({ doc: doc([p('one'), p('two')]), plugins }),
      // Notes the number of steps of each transaction, so the length of the list tells how often
      // something was dispatched.
      dispatch(tr: ReturnType<typeof Object>) {
        sent.push(tr.steps.length);
        view.state = view.state.apply(tr);
      },
    };
    return { view: view as unknown as EditorView, sent };
  };

  it('shows several commands as one transaction and follows positions through them', () => {
    const { view, sent } = start();
    const virtual = new VirtualView(view, { second: view.state.doc.resolve(6) });
    virtual.dispatch(virtual.state.tr.insertText('zero ', 1).setMeta('ui', 'first'));
    // The second paragraph's text began at 6. Five characters were put in before it, so the
    // followed position is now 11, and the "!" lands right before "two".
    const tr = virtual.state.tr.insertText('!', virtual.$.second.pos);
    virtual.dispatch(tr.setSelection(TextSelection.create(tr.doc, 3)));
    expect(virtual.commit('result')).toBe('result');
    expect(view.state.doc.textBetween(0, view.state.doc.content.size, '|')).toBe('zero one|!two');
    expect(view.state.selection.from).toBe(3);
    // One transaction with two steps, not two transactions with one each.
    expect(sent).toEqual([2]);
    expect(() => virtual.commit(1)).toThrow('VirtualView: invalid use after done');
  });

  it('keeps the document whole when a plugin answers with a change of its own', () => {
    const stamp = new Plugin({
      appendTransaction: (transactions, _, state) =>
        transactions.some(tr => tr.docChanged) && !state.doc.textContent.includes('*')
          ? state.tr.insertText('*', 1).setMeta('addToHistory', false)
          : null,
    });
    const { view } = start([stamp]);
    const virtual = new VirtualView(view);
    virtual.dispatch(virtual.state.tr.insertText('a', 4));
    // The plugin has by now put "*" at 1, so the text is "*onea" and 5 lies between "e" and "a".
    // Without the star in the virtual state, "b" would come behind "a".
    virtual.dispatch(virtual.state.tr.insertText('b', 5));
    const combined = virtual.tr;
    // The plugin keeps its own change out of the undo history. If that setting passed to the
    // combined transaction, the user's typing couldn't be undone either.
    expect(combined.getMeta('addToHistory')).toBeUndefined();
    view.dispatch(combined);
    view.state.doc.check();
    expect(view.state.doc.textContent).toBe('*onebatwo');
  });

  it('dispatches nothing when nothing was done', () => {
    const { view, sent } = start();
    new VirtualView(view).commit(true);
    expect(sent).toEqual([]);
  });
});

it('reports what each step changed in terms of the final document', () => {
  const state = EditorState.create({ doc: doc(p('hello')) });
  const tr = state.tr.insertText('AB', 3).insertText('C', 1);
  // "AB" went in at 3 to 5, and the later "C" at 1 pushed it on to 4 to 6. The ranges come in the
  // order of the steps, not of their positions.
  expect(changedRanges(tr)).toEqual([
    { from: 4, to: 6 },
    { from: 1, to: 2 },
  ]);
});
