/*
 * Checks trees merged by `withUnsavedChanges`, `carryOver` and `isNoNews` against trees written
 * out by hand or made at random. Most tests take one base tree, let two copies of it drift apart,
 * and merge them through `merged`, which notes the user's changes before it merges; several do so
 * in both directions. `shape` turns the result into a line of names that can be compared at a
 * glance. The property tests draw steps from `changes` and `besideText`, which `make` applies in
 * place and notes one by one. The node "z" is left alone by those steps, so that it can carry the
 * other person's change.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { openTree } from '../../base/tree/nodeRecords';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { locate, walkTree } from '../../base/tree/walkTree';
import { UnsavedChanges } from '../../base/unsavedChanges';
import { carryOver, isNoNews, withUnsavedChanges } from './withUnsavedChanges';

/**
 * Writes each name followed by its children in brackets, so `tree()` reads "1(a(b c(d)) e(f) g
 * z)". An empty or null `children` gives no brackets, and what lies in `_children` is left out: a
 * folded branch shows as its bare name.
 */
const shape = ({ name, children }: MindMapNode): string =>
  name + (children?.length ? `(${children.map(shape).join(' ')})` : '');

/** What a user sees of the newer tree who has turned the given one into the current one, by those changes if any. */
function merged(newer: MindMapRoot, given: MindMapRoot, current: MindMapRoot, done = new UnsavedChanges()) {
  // Compares the two trees as a whole, so a caller need not list what was done. A caller that
  // passes its own `done` keeps these notes in it and can go on with them in a second merge.
  done.noteChange(walkTree(given), current);
  // No result means that there is nothing to carry over, and the newer tree is then what the user
  // sees.
  return withUnsavedChanges({ newer, given, current }, done.sinceSaved()) ?? newer;
}

/** Nodes of one letter each, "z" last: that one is another's. */
const tree = (): MindMapRoot => {
  // Walked from the top, the nodes that `pick` can choose are a, b, c, d, e, f, g, numbered 0 to
  // 6. Tests rely on that order: `changes.join(root, 6, 0)` takes g and joins it to e, and
  // `changes.write(root, 4, 0)` writes in e.
  const node = (id: string, ...children: MindMapNode[]) => ({ id, name: id, html: `<p>${id}</p>`, children });
  return node('1', node('a', node('b'), node('c', node('d'))), node('e', node('f')), node('g'), node('z'));
};

/**
 * Runs on through the whole file and is never set back, so no two written words or added nodes are
 * alike. Two trees that are changed apart from each other can thus not make the same id: one gets
 * "n5", the other "n6".
 */
let made = 0;
/**
 * Both numbers may be larger than the tree, since `pick` wraps them round. `to` matters to `move`
 * alone.
 */
type Change = (tree: MindMapRoot, at: number, to: number) => void;
/**
 * All of these change the given tree in place. Each can be seen in `shape`, unless it finds
 * nothing to do and returns early.
 */
const changes: Record<string, Change> = {
  // Adds a word such as "+12" behind the text, so that a pattern can find it again in whatever
  // text it ends up in. Name and markup are kept alike.
  write: (root, at) => {
    const node = pick(root, at);
    node.name += `+${++made}`;
    node.html = `<p>${node.name}</p>`;
  },
  // Puts the new node right behind the picked one, in the same list. As the picked one is never
  // the last child of the root, "z" stays last there. Unlike the nodes of `tree`, this one has a
  // `parent`, which whoever moves it has to keep up.
  add(root, at) {
    const { record, parent } = locate(root, pick(root, at).id)!;
    const id = `n${++made}`;
    const added = { id, name: id, html: `<p>${id}</p>`, parent: parent!.id };
    parent!.children!.splice(parent!.children!.indexOf(record) + 1, 0, added);
  },
  remove: (root, at) => void take(root, pick(root, at)),
  // Does what joining a line to the one above does: "e" and "g" become "eg", and the node of "g"
  // goes. A first child has no line above it, and a node with children would lose them, so both
  // are left as they are.
  join(root, at) {
    const { record, parent } = locate(root, pick(root, at).id)!;
    const above = parent!.children![parent!.children!.indexOf(record) - 1];
    if (!above || record.children?.length) return;
    above.name += record.name!;
    above.html = `<p>${above.name}</p>`;
    take(root, record);
  },
  // A target inside the moved branch is refused, or the branch would hang below itself and be cut
  // off from the root.
  move(root, at, to) {
    const node = pick(root, at);
    const target = pick(root, to);
    if (locate(node, target.id)) return;
    // It has to be out of its old list before it goes into the new one. While it stood in both,
    // `take` could find either place and remove the wrong one.
    take(root, node);
    target.children = [node, ...(target.children ?? [])];
    // Nodes from `tree` have no `parent` and get none here; those from `add` must name their new
    // one.
    if (node.parent) node.parent = target.id;
  },
};
/**
 * Names and structure stay as they are here, so `shape` would not show any of this. The random
 * test that compares markup and remarks draws from these as well.
 */
const besideText: Record<string, Change> = {
  // Formats the whole text, so two people who format the same words end up with the same markup.
  format(root, at) {
    const node = pick(root, at);
    node.html = `<p><b>${node.name}</b></p>`;
  },
  remark(root, at) {
    pick(root, at).remark = { htmlContent: `<p>${++made}</p>` };
  },
};
/**
 * Chooses by the place in the walk, wrapped round: with seven nodes to choose from, 20 gives 20 %
 * 7 = 6, which is g. The place is counted in the tree as it is now, so the same number may mean
 * another node after a step.
 */
const pick = (root: MindMapRoot, at: number): MindMapNode => {
  const own = [...walkTree(root)].filter(({ id }) => id !== '1' && id !== 'z');
  // With nothing but "1" and "z" left, `at % 0` is NaN and finds no node, so "z" is returned.
  // `make` stops short of that, but the test that folds a branch can get here after all the others
  // were removed.
  return own[at % own.length] ?? root.children!.at(-1)!;
};
/**
 * `node` must be the very record that stands in this tree, not a copy: `indexOf` would give -1 for
 * a copy, and `splice` would then remove the last sibling.
 */
function take(root: MindMapRoot, node: MindMapNode): void {
  const siblings = locate(root, node.id)!.parent!.children!;
  // "z" stays, and so does any branch that holds it, because tests look it up afterwards without
  // checking that it is there.
  if (node.id !== 'z' && !locate(node, 'z')) siblings.splice(siblings.indexOf(node), 1);
}

/** Makes the changes one after the other, as a user does. */
function make(root: MindMapRoot, steps: [name: string, at: number, to: number][]): UnsavedChanges {
  const done = new UnsavedChanges();
  for (const [name, at, to] of steps) {
    // With fewer than two children the root has only "z" left, and `pick` would hand out that one.
    // Such a step is left out instead.
    if (root.children!.length < 2) continue;
    // The step changes `root` itself, so the state before it has to be copied first. Without the
    // copy both sides of the comparison would be the same tree.
    const before = structuredClone(root);
    ({ ...changes, ...besideText })[name](root, at, to);
    done.noteChange(walkTree(before), root);
  }
  return done;
}

// The other's change is in "z", which no step touches, so there is nothing to weigh up: the result
// must be exactly the user's tree with that one name replaced.
test("what was changed since the last save stays so beside another's change", () => {
  const step = fc.tuple(fc.constantFrom(...Object.keys(changes)), fc.nat(20), fc.nat(20));
  fc.assert(
    fc.property(fc.array(step, { minLength: 1, maxLength: 8 }), steps => {
      const current = tree();
      const done = make(current, steps);
      const newer = tree();
      newer.children!.at(-1)!.name = 'theirs';
      const wanted = structuredClone(current);
      locate(wanted, 'z')!.record.name = 'theirs';
      expect(shape(withUnsavedChanges({ newer, given: tree(), current }, done.sinceSaved()) ?? newer)).toBe(
        shape(wanted),
      );
    }),
    { numRuns: 300 },
  );
});

// Giving sides changes a field in each of the four branches of the newer tree, also in "a" and
// "g", which the user has deleted and joined to "e". That must not count as somebody's work in
// them, which would bring them back.
test('a layout that gives each branch a side brings no deleted node and no joined words back', () => {
  const newer = { ...tree(), treeDirection: 'both' };
  for (const [i, node] of newer.children!.entries()) node.direction = i < 2 ? 'right' : 'left';
  const current = tree();
  changes.join(current, 6, 0);
  current.children!.shift();
  expect(shape(merged(newer, tree(), current))).toBe('1(eg(f) z)');
});

// The newer tree has lost "e" with "f", and has "g" below "z". "in e" has no parent left and moves
// up to where "e" was; "behind g" stays in the top row rather than following "g".
test('new nodes stay where they were made when those around them are deleted or moved meanwhile', () => {
  const current = tree();
  const [a, e, g] = current.children!;
  const made = (id: string) => ({ id, name: id });
  a.children!.push(made('in a'));
  e.children!.push(made('in e'));
  current.children = [a, e, made('behind e'), g, made('behind g'), current.children![3]];
  const newer = tree();
  const [, , moved, z] = newer.children!;
  newer.children = [newer.children![0], z];
  z.children = [moved];
  expect(shape(merged(newer, tree(), current))).toBe('1(a(b c(d) in a) in e behind e behind g z(g))');
});

// The user deletes "a" and "e" with all below them. Only the way down to the changed node returns,
// "a" and "c" above "d"; "b", "e" and "f" are unchanged there and stay deleted.
test('what somebody else has written in or below a deleted node comes back', () => {
  const current = tree();
  current.children = current.children!.slice(2);
  const newer = tree();
  Object.assign(locate(newer, 'd')!.record, { name: 'theirs' });
  expect(shape(merged(newer, tree(), current))).toBe('1(a(c(theirs)) g z)');
});

// Goes through two merges in a row. In the first, the branch is missing from the newer tree and
// survives because of "d ours"; in the second, the newer tree has the branch again, with the old
// word in "d".
test('what is written in a node that another deletes and brings back outlasts both', () => {
  const written = tree();
  locate(written, 'd')!.record.name = 'd ours';
  const without = tree();
  without.children!.shift();
  // One set of notes for both merges: that "d" was written in is noted in the first, and the
  // second must still know it.
  const done = new UnsavedChanges();
  const kept = merged(without, tree(), written, done);
  expect(shape(kept)).toContain('d ours');
  const withOurs = withUnsavedChanges({ newer: tree(), given: without, current: kept }, done.sinceSaved());
  expect(shape(withOurs!)).toBe('1(a(b c(d ours)) e(f) g z)');
  // Who deleted it, saved that and took it back has written nothing: the other's words stay.
  expect(shape(merged(written, without, tree()))).toBe(shape(written));
});

// "c" is moved below "z" with its child "d", while "a" is deleted with "b". The outcome must not
// depend on who saved first, so both directions expect the same tree.
test('what one has taken out of a branch stays when the other deletes that branch', () => {
  const [moved, deleted] = [tree(), tree()];
  const { record: c, parent: a } = locate(moved, 'c')!;
  a!.children = a!.children!.filter(node => node !== c);
  moved.children!.at(-1)!.children = [c];
  deleted.children!.shift();
  const wanted = '1(e(f) g z(c(d)))';
  expect(shape(merged(deleted, tree(), moved))).toBe(wanted);
  expect(shape(merged(moved, tree(), deleted))).toBe(wanted);
  // Put elsewhere within the branch, it goes with that.
  const indented = tree();
  // Once "b" is taken out, "c" is the first child of "a", so the next line puts "b" below "c".
  // That is still inside "a", and nothing of it is left when "a" goes.
  const [b] = indented.children![0].children!.splice(0, 1);
  indented.children![0].children![0].children!.push(b);
  expect(shape(merged(indented, tree(), deleted))).toBe('1(e(f) g z)');
  expect(shape(merged(deleted, tree(), indented))).toBe('1(e(f) g z)');
});

// "g" is missing from the newer tree, as its words stand in "e" there. The text of "e" written
// here replaces those, so "g" has to come back as a node or its words would be lost.
test('a node whose words another has joined to a text that is written here stays', () => {
  const [given, written, joined] = [tree(), tree(), tree()];
  for (const root of [given, written, joined]) locate(root, 'g')!.record.name = 'g g';
  changes.write(written, 4, 0);
  changes.join(joined, 6, 0);
  // Joining may spell the spaces anew.
  locate(joined, 'e')!.record.name = 'eg\u00a0g';
  const { name } = locate(written, 'e')!.record;
  expect(shape(merged(joined, given, written))).toBe(`1(a(b c(d)) ${name}(f) g g z)`);
});

// "e" becomes three rows in the newer tree, the last of which takes "f" along. As the user has
// written "four" behind the whole text, the rows go back into it, and "f" returns to "e".
test('words that another has split off a text that is written here stand once, in each newer tree', () => {
  const [written, split] = [tree(), tree()];
  for (const root of [written, split]) locate(root, 'e')!.record.name = 'one two three';
  const given = structuredClone(written);
  locate(written, 'e')!.record.name = 'one two three four';
  const e = locate(split, 'e')!.record;
  const rest = ['two', 'three'].map(name => ({ id: name, name, children: [] as MindMapNode[] }));
  rest[1].children = e.children!;
  Object.assign(e, { name: 'one ', children: [] });
  split.children!.splice(2, 0, ...rest);
  const done = new UnsavedChanges();
  const kept = merged(split, given, written, done);
  expect(shape(kept)).toBe('1(a(b c(d)) one two three four(f) g z)');
  // From here on the split tree is what was given, and the merged one is what the user has. The
  // notes grow by the difference, so the later merges know that the rows "two" and "three" were
  // taken back in.
  done.noteChange(walkTree(split), kept);
  const later = { ...split, name: 'theirs' };
  const see = (newer: MindMapRoot) =>
    shape(withUnsavedChanges({ newer, given: split, current: kept }, done.sinceSaved())!);
  expect(see(later)).toBe('theirs(a(b c(d)) one two three four(f) g z)');
  // What has been written there since is nowhere else.
  const longer = structuredClone(later);
  // This time the row has been changed since it was split off, so it may not vanish along with the
  // others.
  locate(longer, 'two')!.record.name = 'two and a half';
  expect(see(longer)).toContain('two and a half');
});

// In each case the given text is "one two three" and the user has added "four" at its end. The
// columns are the first row after the split, the new row, and all that may be left. In the first
// case "two three" goes back in front of "four", and "new", which is not from the old text,
// remains behind it.
test.each([
  ['one ', 'new two three', 'one two three four new'],
  ['one ', 'two three more', 'one two three four more'],
  ['one and ', 'two three', 'one and two three four'],
  ['one t', 'two three', 'one two three four t'],
  ['one and ', 'new two three', 'one and two three four new'],
  ['one ', 'two and three', 'one two and three four'],
  ['', 'one and two! three', 'one and two! three four'],
  ['and ', 'one two three', 'and one two three four'],
  // A copy of the line.
  ['more one two three', 'one two three', 'more one two three four one two three'],
  ['one ', 'two three two three', 'one two three four two three'],
])(
  'nor do they stand twice, or go, where the other has written beside the seam (%s| %s)',
  (start, rest, wanted) => {
    const text = (id: string, name: string) => ({ id, name, html: `<p>${name}</p>`, children: [] });
    const given = { ...text('1', ''), children: [text('a', 'one two three')] };
    const written = { ...given, children: [text('a', 'one two three four')] };
    const split = { ...given, children: [text('a', start), text('new', rest)] };
    const { children } = merged(split, given, written);
    // Joins the rows before comparing, so this settles which words there are and in which order,
    // but not in which row each one stands.
    expect(children?.map(({ name }) => name!.trim()).join(' ')).toBe(wanted);
  },
);

// Both kinds of change, to the words or to something beside them, are enough to make "g" a node of
// its own again. "e" then has to give up the "g" it was given.
test.each([
  ['writes on in it', { name: 'g more' }, 'g more'],
  ['links it', { relatedUrl: { type: 'link', url: 'https://a.test', title: '' } }, 'g'],
])('a text that one joins to the line above while another %s stands once', (_, change, wanted) => {
  const [given, changed, joined] = [tree(), tree(), tree()];
  Object.assign(locate(changed, 'g')!.record, change);
  changes.join(joined, 6, 0);
  expect(shape(joined)).toBe('1(a(b c(d)) eg(f) z)');
  // What has been noted there since is nowhere else.
  const remark = { htmlContent: '<p>mind this</p>' };
  // Makes "e" differ by more than its words, so that taking the joined text out of it can't simply
  // mean going back to the former "e".
  locate(joined, 'e')!.record.remark = remark;
  const kept = merged(changed, given, joined);
  expect(shape(kept)).toBe(`1(a(b c(d)) e(f) ${wanted} z)`);
  const seen = merged(joined, given, changed);
  // No other name in this tree has a "g" in it, so a single match shows that the text is neither
  // lost nor doubled.
  expect(shape(seen).match(/g/g)).toHaveLength(1);
  for (const root of [kept, seen]) expect(locate(root, 'e')!.record.remark).toEqual(remark);
});

// The text "g" itself may go, as its words live on in "e". Its new row does not, and moves up to
// the place in the top row where "g" stood.
test.each([
  ['and has written on there', 'eg more'],
  ['and has left it at that', 'eg'],
])('rows that another puts below a text which one joins to the line above, %s, take its place', (_, name) => {
  const [given, changed, joined] = [tree(), tree(), tree()];
  locate(changed, 'g')!.record.children = [{ id: 'n', name: 'new' }];
  changes.join(joined, 6, 0);
  locate(joined, 'e')!.record.name = name;
  const wanted = `1(a(b c(d)) ${name}(f) new z)`;
  expect(shape(merged(changed, given, joined))).toBe(wanted);
  expect(shape(merged(joined, given, changed))).toBe(wanted);
});

// The joined words go back to "g" with the other's "more", while what was written around them, the
// comma and the exclamation mark, stays in "e". So "e, some words!" becomes "e, !", and no empty
// italics remain in its markup.
test('a text that one joins to the line above and writes on in, while another writes in it, stands once', () => {
  const [given, written, joined] = [tree(), tree(), tree()];
  for (const root of [given, written, joined]) write(root, 'g', 'some words');
  write(written, 'g', 'some words more');
  changes.join(joined, 6, 0);
  write(joined, 'e', 'e, some words!', 'e, <i>some words</i>!');
  for (const seen of [merged(written, given, joined), merged(joined, given, written)]) {
    expect(shape(seen)).toBe('1(a(b c(d)) e, !(f) some words more z)');
    expect(locate(seen, 'e')!.record.html).toBe('<p>e, !</p>');
  }
});

// Here the joined text is what both started from, and the newer tree has split "buy milk" out of
// its middle. The user's "s" belongs to "my", before the seam, and the whole text is kept as one
// row again.
test('who writes on in words that they have joined, and that another parts again, goes on at their own word', () => {
  const [joined, parted, written] = [tree(), tree(), tree()];
  for (const root of [joined, written]) root.children!.splice(2, 1);
  write(joined, 'e', 'e my buy milk today');
  write(parted, 'e', 'e my today');
  write(parted, 'g', 'buy milk');
  write(written, 'e', 'e mys buy milk today');
  expect(shape(merged(parted, joined, written))).toBe('1(a(b c(d)) e mys buy milk today(f) z)');
});

// "buy mil" was completed to "buy milk" after it had been joined. When it goes back to "g", the
// "k" goes along as the end of its word, but " today" stays in "e". The spaces from both sides of
// the gap remain, hence the two in "e,  today".
test('the rest of a word goes back with it when a line that one has joined to another is parted again', () => {
  const [given, changed, joined] = [tree(), tree(), tree()];
  for (const root of [given, changed]) write(root, 'g', 'buy mil');
  write(changed, 'e', 'so e');
  joined.children!.splice(2, 1);
  write(joined, 'e', 'e, buy milk today');
  expect(shape(merged(joined, given, changed))).toBe('1(a(b c(d)) so e,  today(f) buy milk z)');
});

// The user moves "buy," from "e" into a row of its own, while the other draws "milk bread" up to
// it and leaves "butter" in a new row. "e" ends up empty, which `shape` shows as "(f)" without a
// name.
test('a line that another has parted elsewhere stands once when one parts it again', () => {
  const [given, here, there] = [tree(), tree(), tree()];
  const row = (id: string, name: string) => ({ id, name, html: `<p>${name}</p>` });
  for (const root of [given, here]) write(root, 'g', 'milk bread butter');
  write(given, 'e', 'buy,');
  write(here, 'e', '');
  here.children!.splice(2, 0, row('own', 'buy,'));
  write(there, 'e', 'buy,milk bread');
  there.children!.splice(2, 1, row('other', 'butter'));
  expect(shape(merged(there, given, here))).toBe('1(a(b c(d)) (f) buy, milk bread butter z)');
});

// Both have removed the node "g", but one kept its words in "e" and wrote "new" among them. The
// check is on that word alone and leaves open what becomes of the deleted ones around it.
test('what one writes in words that they have joined stays, though the other has deleted those and writes there', () => {
  const [given, written, joined] = [tree(), tree(), tree()];
  write(given, 'g', 'sun and star');
  for (const root of [written, joined]) root.children!.splice(2, 1);
  write(written, 'e', 'so e');
  write(joined, 'e', 'e, sun and new star');
  expect(shape(merged(joined, given, written))).toContain('new');
});

// Neither tree has the node "g" any more, and both have its word in "e". The comma and space
// written in between must not make the two copies look like different words.
test('a text that both join to the line above stands once, though one has written on there', () => {
  const [joined, written] = [tree(), tree()];
  for (const root of [joined, written]) changes.join(root, 6, 0);
  write(written, 'e', 'e, g');
  for (const seen of [merged(written, tree(), joined), merged(joined, tree(), written)])
    expect(shape(seen)).toBe('1(a(b c(d)) e, g(f) z)');
});

// One puts "g" behind "e" and "h" behind "z", while the other puts "z" behind "g". The texts hang
// on each other in a chain that neither has seen whole, so the check is just that each of the four
// letters is there once.
test('a text that is joined by one, and to which the other joins the next, is not lost', () => {
  const [given, one, two] = [tree(), tree(), tree()];
  for (const root of [given, one, two]) locate(root, 'e')!.record.children = [];
  const take = (root: MindMapRoot, from: string, to: string) => {
    locate(root, to)!.record.name += from;
    root.children = root.children!.filter(({ id }) => id !== from);
  };
  for (const root of [given, one, two]) root.children!.push({ id: 'h', name: 'h', children: [] });
  take(one, 'g', 'e');
  take(one, 'h', 'z');
  take(two, 'z', 'g');
  for (const seen of [merged(one, given, two), merged(two, given, one)])
    expect([...shape(seen)].filter(letter => 'egzh'.includes(letter)).sort()).toEqual([...'eghz']);
});

/**
 * Sets name and markup together; `words` is for markup that has more in it than the plain name.
 * Tests further up can use this constant, as their bodies run after the whole module has been
 * evaluated.
 */
const write = (root: MindMapRoot, id: string, name: string, words = name) =>
  Object.assign(locate(root, id)!.record, { name, html: `<p>${words}</p>` });

// All start from "Plan"; the columns are the user's markup, the other's, and the result. Where
// both write in one place, the user's words come first, but the rest of a word goes before them: "
// mine" and "s theirs" give "Plans theirs mine". The two emoji share the first half of their
// surrogate pairs, so comparing by code units alone would tear them apart.
test.each([
  ['Plan mine', 'Plan <i>theirs</i>', 'Plan mine <i>theirs</i>'],
  ['Plan mine', 'their Plan', 'their Plan mine'],
  ['my Plan', '<i>Plan</i> theirs', 'my <i>Plan</i> theirs'],
  ['Plan', 'Plan theirs', 'Plan theirs'],
  ['other words', 'Plan theirs', 'other words theirs'],
  ['Plan mine', 'their Plan too', 'their Plan mine too'],
  ['Plan mine', 'P, lan', 'P, lan mine'],
  ['Plan<br>mine', 'Plan theirs', 'Plan<br>mine theirs'],
  ['Plan 😀', 'Plan 😁', 'Plan 😀 😁'],
  ['Plans', 'Plans theirs', 'Plans theirs'],
  ['Plan mine', 'Plans theirs', 'Plans theirs mine'],
  ['Plan mine', '<i>myPlan</i>', '<i>myPlan mine</i>'],
  ['Plan mine', 'Plan</p><p>their line', 'Plan mine</p><p>their line'],
  // What another has replaced can't be told from a tree that is older than the user's.
  ['Plan mine', 'Pl', 'Plan mine'],
])('of two who write in one text, neither loses words: %s, %s', (own, theirs, wanted) => {
  // Derives the name from the markup, with a line break as one space, so the table needs just one
  // of the two.
  const plain = (words: string) => words.replace(/<\/p><p>|<br>/g, ' ').replace(/<[^>]*>/g, '');
  const [given, mine, newer] = ['Plan', own, theirs].map(words => {
    const root = tree();
    write(root, 'e', plain(words), words);
    return root;
  });
  const { name, html } = locate(merged(newer, given, mine), 'e')!.record;
  expect([name, html]).toEqual([plain(wanted), `<p>${wanted}</p>`]);
});

// All start from "one two three four". In the fourth case the user has replaced "two three" by
// "six", while the other has put "and" before and "or" behind those words: both additions stay,
// the replaced words do not come back, and the spaces on either side of them are left.
test.each([
  ['one two three four!', 'one and two or three four', 'one and two or three four!'],
  ['so one two three four', 'oh one and two three four', 'so oh one and two three four'],
  ['one two, three four', 'one and two three or four', 'one and two, three or four'],
  ['one six four', 'one and two three or four', 'one six and  or four'],
  ['one two three four!', 'so one six three four', 'so one six three four!'],
])('nor where one of them adds words in two places: %s, %s', (own, theirs, wanted) => {
  const [given, mine, newer] = ['one two three four', own, theirs].map(name => {
    const root = tree();
    write(root, 'e', name);
    return root;
  });
  expect(locate(merged(newer, given, mine), 'e')!.record.name).toBe(wanted);
});

// The quote comes with a paragraph in it and without one, since its words may stand directly in
// the quote. Each side writes in a different line around it, and the quote must come out with the
// markup it had.
test.each(['<blockquote><p>quote</p></blockquote>', '<blockquote>quote</blockquote>'])(
  'a quote stays one, between its lines, when two write around it: %s',
  quote => {
    const around = [
      ['Plan', 'end'],
      ['Plan mine', 'end'],
      ['Plan', 'end theirs'],
    ];
    const [given, mine, newer] = around.map(([first, last]) => {
      const root = tree();
      // `write` puts a paragraph around all of this, so the first line is closed before the quote
      // and the last one opened behind it.
      write(root, 'e', `${first} quote ${last}`, `${first}</p>${quote}<p>${last}`);
      return root;
    });
    expect(locate(merged(newer, given, mine), 'e')!.record).toMatchObject({
      name: 'Plan mine quote end theirs',
      html: `<p>Plan mine</p>${quote}<p>end theirs</p>`,
    });
  },
);

test('who joins a line to another, or splits it, keeps what somebody else has written there meanwhile', () => {
  const [given, theirs, joined, split, whole] = Array.from({ length: 5 }, () => {
    const root = tree();
    write(root, 'e', 'one two');
    write(root, 'g', 'three', '<b>three</b>');
    return root;
  });
  write(theirs, 'e', 'and one two more', 'and one <i>two more</i>');
  // Cuts off the first five nodes of the walk, "1" and "a" to "d", and "z" at the end. What is
  // left is the markup from "e" on.
  const see = (current: MindMapRoot) =>
    [...walkTree(merged(theirs, given, current))].map(({ html }) => html).slice(5, -1);

  changes.join(joined, 6, 0);
  write(joined, 'e', 'one twothree', 'one two<b>three</b>');
  expect(see(joined)).toEqual(['<p>and one <i>two more</i><b>three</b></p>', '<p>f</p>']);

  // "two" moves into a new row below "e", behind "f". The other's "more" and italics follow that
  // word into the new row, while "and" stays with "one".
  write(split, 'e', 'one ');
  // Indented at once.
  split.children![1].children!.push({ id: 'new', name: 'two', html: '<p>two</p>' });
  const others = ['<p>f</p>', '<p><b>three</b></p>'];
  expect(see(split)).toEqual(['<p>and one </p>', '<p>f</p>', '<p><i>two more</i></p>', others[1]]);

  // Where nothing is left of either side, the new row stays for the next word.
  const rewritten = structuredClone(theirs);
  // Nothing of "one two" is left in the other's text, so there is no word that the new row could
  // take along. It is kept with an empty name.
  write(rewritten, 'e', 'I 😀😀');
  const names = [...walkTree(merged(rewritten, given, split))].map(({ name }) => name);
  expect(names).toEqual(expect.arrayContaining(['I 😀😀', '']));

  // Split and joined again.
  write(whole, 'e', 'one\u00a0two');
  // Splitting and joining has left a no-break space where a plain one was. That is no change to
  // the words, so the other's text is taken as it is.
  expect(see(whole)).toEqual(['<p>and one <i>two more</i></p>', ...others]);
});

test.each([
  ['one two ', 'and <i>one two </i>'],
  ['one  two', 'and <i>one  two</i>'],
  ['o ne two', 'and <i>o ne two</i>'],
  ['one </p><p>two', 'and <i>one </i></p><p><i>two</i>'],
  ['one two</p><p>', 'and <i>one two</i></p><p>'],
  ['one two </p><p> ', 'and <i>one two </i></p><p><i> </i>'],
])(
  'a space or a line break that waits for the next word stays beside another change: %s',
  (words, wanted) => {
    const [given, theirs, own] = [tree(), tree(), tree()];
    write(given, 'e', 'one two');
    write(theirs, 'e', 'and one two', 'and <i>one two</i>');
    // In the name, a line break is a space.
    write(own, 'e', words.replace('</p><p>', ' '), words);
    const { name, html } = locate(merged(theirs, given, own), 'e')!.record;
    expect(html).toBe(`<p>${wanted}</p>`);
    expect(name).toBe(wanted.replaceAll('</p><p>', ' ').replace(/<[^>]*>/g, ''));
  },
);

// "old" moves from "g" to "e" together with the text, and the other has noted "new" on "e"
// meanwhile. Whichever tree is the newer one, "new" comes first and neither is lost or doubled.
test('a remark that goes to the line above with its own joins what somebody else notes there', () => {
  const [given, theirs, joined] = [tree(), tree(), tree()];
  for (const root of [given, theirs]) locate(root, 'g')!.record.remark = { htmlContent: '<p>old</p>' };
  locate(theirs, 'e')!.record.remark = { htmlContent: '<p>new</p>' };
  changes.join(joined, 6, 0);
  locate(joined, 'e')!.record.remark = { htmlContent: '<p>old</p>' };
  for (const seen of [merged(theirs, given, joined), merged(joined, given, theirs)])
    expect(locate(seen, 'e')!.record.remark?.htmlContent).toBe('<p>new</p><p>old</p>');
});

// The written tree lacks `initCreated`, and that loss is carried over like a change. Where the
// user has done nothing, the newer tree keeps the field.
test('a new map in which something has been written here is no new one for a newer tree', () => {
  const given = { ...tree(), initCreated: '1' };
  const written = tree();
  written.name = 'plan';
  const theirs = structuredClone(given);
  locate(theirs, 'z')!.record.name = 'theirs';
  expect(merged(theirs, given, written)).not.toHaveProperty('initCreated');
  expect(merged(theirs, given, given)).toHaveProperty('initCreated');
});

// `resizeWidth` goes with the picture it was set for. With the same `hash` the user's 90 replaces
// 300; with another `hash` the newer picture keeps its own width.
test('a picture keeps the size that it gets here, unless another has replaced it meanwhile', () => {
  const withPicture = (hash: string, resizeWidth: number) => {
    const root = { ...tree(), name: hash };
    root.children![0].relatedImage = { hash, resizeWidth };
    return root;
  };
  const see = (newer: MindMapRoot) =>
    merged(newer, withPicture('old', 300), withPicture('old', 90)).children![0].relatedImage;
  expect(see(withPicture('old', 300))).toEqual({ hash: 'old', resizeWidth: 90 });
  expect(see(withPicture('new', 300))).toEqual({ hash: 'new', resizeWidth: 300 });
});

// The picture of "g" differs between the given and the newer tree by its `url` alone. If that
// counted as a change by somebody else, the deleted "g" would come back.
test('a picture that was deleted stays away, though the host has no address for it', () => {
  const given = tree();
  given.children![2].relatedImage = { hash: 'h', url: 'file:///h' };
  const current = structuredClone(given);
  current.children!.splice(2, 1);
  const newer = tree();
  newer.children![2].relatedImage = { hash: 'h' };
  newer.children![3].name = 'theirs';
  expect(shape(merged(newer, given, current))).toBe('1(a(b c(d)) e(f) theirs)');
});

// A missing `display` and `display: true` mean the same here; `false` is a difference.
test('that a map which grows both ways has none of its branches hidden is no news', () => {
  const shown = tree();
  for (const node of shown.children!) node.display = true;
  expect(isNoNews(tree(), shown)).toBe(true);
  shown.children![0].display = false;
  expect(isNoNews(tree(), shown)).toBe(false);
});

// The two notes cancel each other out, so there is nothing to carry over. With 3000 rows, any step
// that looked at each pair of them would run nine million times.
test('a long list that was deleted and brought back holds nobody up', () => {
  const given = {
    ...tree(),
    children: Array.from({ length: 3000 }, (_, i) => ({ id: `n${i}`, name: `${i}` })),
  };
  const done = new UnsavedChanges();
  done.noteChange(walkTree(given), { ...given, children: [] });
  done.noteChange(walkTree({ ...given, children: [] }), structuredClone(given));
  const newer = { ...given, name: 'theirs' };
  expect(
    withUnsavedChanges({ newer, given, current: structuredClone(given) }, done.sinceSaved()),
  ).toBeUndefined();
});

// In the earlier form a remark is a plain string and a name holds entities such as "&amp;". The
// user works on the opened tree, while the given and the newer one come as they were stored, so
// the two forms differ although nobody has changed "b".
test("how a view reads an earlier client's tree gives way to what others change in it, or delete", () => {
  const earlier = (...children: object[]) => ({ ...tree(), children }) as MindMapRoot;
  const given = earlier({ id: 'a', name: 'a' }, { id: 'b', name: 'this &amp; that', remark: 'old' });
  const current = openTree(given);
  current.children![0].name = 'ours';
  const done = new UnsavedChanges();
  // Compares with the opened tree, so that the new name of "a" is noted but not what opening has
  // turned into another form.
  done.noteChange(walkTree(openTree(given)), current);
  const see = (newer: MindMapRoot) => withUnsavedChanges({ newer, given, current }, done.sinceSaved())!;
  expect(shape(see(earlier({ id: 'a', name: 'a' })))).toBe('1(ours)');
  const newer = earlier({ id: 'a', name: 'a' }, { id: 'b', name: 'more &amp; more', remark: 'theirs' });
  expect(shape(see(newer))).toBe('1(ours more & more)');
  expect(see(newer).children![1].remark?.htmlContent).toContain('theirs');
});

// Which look wins depends on the notes and not on the values: a field that differs without having
// been noted may have been filled in by the program.
test('the look that was chosen last stays, and one that a core has filled in gives way', () => {
  const look = { treeDirection: 'right', pathType: 'default' };
  const current = {
    ...tree(),
    treeDirectionNewClient: 'dendriform',
    pathType: 'default',
    treeTheme: 'light',
  };
  const newer = { ...tree(), ...look, pathType: 'straight', treeTheme: 'theirs' };
  const chosen = new UnsavedChanges();
  // Just the direction is noted as chosen. So `pathType` and `treeTheme` come from the newer tree,
  // though the user's tree has values of its own for them.
  chosen.note('1', 'treeDirection');
  const see = (newer: MindMapRoot, given: MindMapRoot, current: MindMapRoot, done = chosen) =>
    withUnsavedChanges({ newer, given, current }, done.sinceSaved());
  const seen = see(newer, { ...tree(), ...look }, current)!;
  expect(JSON.parse(JSON.stringify(seen))).toMatchObject({
    treeDirectionNewClient: 'dendriform',
    pathType: 'straight',
    treeTheme: 'theirs',
  });
  // The user's tree states its direction in `treeDirectionNewClient` and has no `treeDirection`.
  // The old field has to go too, or the two would contradict each other.
  expect(seen.treeDirection).toBeUndefined();
  // Nor does what another writes in an outline, whose note has never been drawn, take the look back.
  const wanted = { treeDirection: 'both', pathType: 'fillet', treeTheme: 'ztv_theme3' };
  const written = { ...tree(), name: 'theirs' };
  for (const field of ['pathType', 'treeTheme'] as const) chosen.note('1', field);
  expect(see(written, tree(), { ...tree(), ...wanted })).toMatchObject(wanted);
  const drawn = { treeDirection: 'right', pathType: 'default', treeTheme: 'light' };
  const nothing = new UnsavedChanges();
  expect(see({ ...written, ...wanted }, tree(), { ...tree(), ...drawn }, nothing)).toBeUndefined();
});

// The newer tree shows the right side and hides the left, the reverse of the user's. Its state
// holds for both sides, and "new", which it does not know, takes over what holds for the right
// one.
test('what is new on a side that was folded afterwards is shown with the others of that side', () => {
  const sides = (...nodes: (readonly [id: string, direction: string, display: boolean])[]) => ({
    ...tree(),
    treeDirection: 'both',
    children: nodes.map(([id, direction, display]) => ({ id, name: id, direction, display })),
  });
  const given = sides(['a', 'right', true], ['b', 'right', true], ['c', 'left', true]);
  const current = sides(
    ...([
      ['a', 'right', false],
      ['new', 'right', false],
      ['b', 'right', false],
      ['c', 'left', true],
    ] as const),
  );
  const newer = sides(['a', 'right', true], ['b', 'right', true], ['c', 'left', false]);
  const shown = merged(newer, given, current).children!.map(({ id, display }) => [id, display]);
  expect(shown).toEqual([
    ['a', true],
    ['new', true],
    ['b', true],
    ['c', false],
  ]);
});

// `carryOver` takes the newer tree, the state before the step and the state after it. Undo goes
// from folded to open and redo the other way, so the left branch moves between `_children` and
// `children` while "theirs" stays.
test('a side that one has folded opens again by undo, though somebody else has changed the map since', () => {
  const [right, left] = ['right', 'left'].map(direction => ({ id: direction, name: direction, direction }));
  const open = { ...tree(), treeDirection: 'both', children: [right, left] };
  const folded = { ...open, children: [right], _children: [{ ...left, display: false }] };
  const newer = structuredClone(folded);
  newer.children[0].name = 'theirs';
  const undone = carryOver(newer, folded, open);
  expect(undone.children).toMatchObject([{ name: 'theirs' }, { id: 'left', display: true }]);
  expect(carryOver(undone, open, folded)).toMatchObject({
    children: [{ name: 'theirs' }],
    _children: [{ id: 'left' }],
  });
});

test('whatever two change at once: each node stands once, and all that either has written is there', () => {
  const all = { ...changes, ...besideText };
  const steps = fc.array(fc.tuple(fc.constantFrom(...Object.keys(all)), fc.nat(20), fc.nat(20)), {
    maxLength: 6,
  });
  const byId = (root: MindMapNode) => new Map([...walkTree(root)].map(node => [node.id, node]));
  fc.assert(
    fc.property(steps, steps, fc.nat(9), (mine, theirs, folded) => {
      const [current, newer] = [tree(), tree()];
      make(newer, theirs);
      const done = make(current, mine);
      // Moves the children of one node into `_children`, as folding does, so the merge also has to
      // cope with changes inside a folded branch.
      const closed = pick(newer, folded);
      if (closed.children?.length)
        Object.assign(closed, { isFolded: true, _children: closed.children, children: [] });
      const result = withUnsavedChanges({ newer, given: tree(), current }, done.sinceSaved()) ?? newer;
      const [before, here, there, after] = [tree(), current, newer, result].map(byId);
      // The map has one entry for each id, so equal numbers mean that no id occurs twice in the
      // result.
      expect([...walkTree(result)]).toHaveLength(after.size);
      // A child without `parent` passes; one that has it must name the node it hangs on, whether
      // it is shown or folded away.
      for (const node of after.values())
        for (const child of [...(node.children ?? []), ...(node._children ?? [])])
          expect([child.parent, undefined]).toContain(child.parent && node.id);
      /** A text that one has joined to this one is its own again where the other has changed it. */
      const isParted = (id: string) =>
        [...before.values()].some(joined =>
          [here, there].some(
            (nodes, i) =>
              !nodes.has(joined.id) &&
              JSON.stringify([there, here][i].get(joined.id)) !== JSON.stringify(joined) &&
              nodes.get(id)?.name === `${before.get(id)?.name}${joined.name}`,
          ),
        );
      for (const id of new Set([...before.keys(), ...here.keys(), ...there.keys()])) {
        // If "e" has become "eg" here while "g" was changed there, "g" is on its own again and "e"
        // loses that letter. The name of "e" is then neither side's, and the checks below would
        // not fit.
        if (isParted(id)) continue;
        const [was, own, other, is] = [before, here, there, after].map(nodes => nodes.get(id));
        const added = was && own?.name?.startsWith(was.name!) ? own.name.slice(was.name!.length) : '';
        // The given nodes are named by one letter, which is also their id. So "eg" with no "g"
        // left here means joined, while a written word such as "+7" has characters that are no id.
        const isOnlyJoined = added && [...added].every(letter => before.has(letter) && !here.has(letter));
        if (isOnlyJoined && other && other.name !== was!.name)
          expect(is?.name, `written there, joined here: ${id}`).toContain(other.name);
        else if (own && other && was && own.name !== was.name && other.name !== was.name)
          for (const word of `${own.name}${other.name}`.match(/\+\d+/g) ?? [])
            expect(is?.name, `written here and there: ${id}`).toContain(word);
        else if (own && own.name !== was?.name)
          expect(is, `written here: ${id}`).toMatchObject({
            name: own.name,
            ...(other?.html === was?.html && { html: own.html }),
          });
        else if (other && other.name !== was?.name)
          expect(is, `written there: ${id}`).toMatchObject({
            name: other.name,
            ...(own?.html === was?.html && { html: other.html }),
          });
        else if (own && other) {
          // Neither side has changed the words, so the markup can differ by `format` alone. The
          // user's formatting wins, and where there is none, the other's is taken; if both have
          // formatted, the two are equal.
          const isFormatted = own.html !== was!.html;
          expect(is, id).toMatchObject({ name: was!.name, html: isFormatted ? own.html : other.html });
        } else if (
          own &&
          own.remark === undefined &&
          !mine.some(([name]) => name === 'move') &&
          !theirs.some(([name]) => name === 'join')
        )
          expect(is, `deleted there: ${id}`).toBeUndefined();
        // The other's remark counts only where the user still has the node. A missing remark
        // becomes an empty string, which any text contains, so that check passes by itself.
        const remarks = [own, own && other].map(node => node?.remark?.htmlContent ?? '');
        for (const remark of remarks)
          expect(is?.remark?.htmlContent ?? '', `remark of ${id}`).toContain(remark);
      }
    }),
    { numRuns: 300 },
  );
});

// `join` is left out, so each word stays in the node where it was written and can be counted. The
// newer tree starts from a copy of the user's, as changes made by others after it was saved would.
test('undo and redo leave what others have written and deleted since', () => {
  const step = fc.tuple(fc.constantFrom('write', 'add', 'remove', 'move'), fc.nat(20), fc.nat(20));
  const someSteps = fc.array(step, { minLength: 1, maxLength: 4 });
  // Finds written words such as "+3" and the names of added nodes such as "n4". The names of the
  // given nodes match neither.
  const wordsOf = (root: MindMapRoot): string[] => shape(root).match(/[+n]\d+/g) ?? [];
  fc.assert(
    fc.property(someSteps, someSteps, (mine, theirs) => {
      const current = tree();
      make(current, mine);
      const newer = structuredClone(current);
      make(newer, theirs);
      const undone = carryOver(newer, current, tree());
      const redone = carryOver(undone, tree(), current);
      const own = wordsOf(current);
      // If the user's tree has "+3" and the newer one "+3" and "+5", only "+5" is the others'
      // work, which has to outlast both undo and redo.
      const news = wordsOf(newer).filter(word => !own.includes(word));
      for (const root of [undone, redone])
        expect(wordsOf(root).filter(word => news.includes(word))).toHaveLength(news.length);
      // What others have deleted since must not return through undo, even if the undone step had
      // to do with it.
      for (const { id } of walkTree(current))
        if (!locate(newer, id)) expect(locate(undone, id)).toBeUndefined();
    }),
    { numRuns: 300 },
  );
});

test.each([true, false])(
  'a branch that one has folded, or opened, stays so when a newer tree comes: %s',
  isFolded => {
    const [open, folded] = [tree(), tree()];
    const [{ children }] = folded.children!;
    // A folded branch keeps its nodes in `_children` and has null for `children`, so `shape` shows
    // a bare "a" for it.
    Object.assign(folded.children![0], { isFolded: true, _children: children, children: null });
    // With `true` the user has folded the branch, with `false` opened it. The newer tree is still
    // in the former state in both cases, and its own change is in "z".
    const [given, current] = isFolded ? [open, folded] : [folded, open];
    const newer = structuredClone(given);
    newer.children!.at(-1)!.name = 'theirs';
    expect(shape(merged(newer, given, current))).toBe(`1(a${isFolded ? '' : '(b c(d))'} e(f) g theirs)`);
  },
);
