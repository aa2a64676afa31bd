/*
 * Plays random steps of two writers against each other and checks how their trees are merged. Both
 * begin with equal trees and change their own in place, while one stored tree passes between them:
 * a save first merges what is stored into the writer's tree, then stores the result. Every new
 * word carries its writer's letter and a running number, so a plain list of words at the end shows
 * both losses and doubles.
 */
import fc from 'fast-check';
import { expect, test, vi } from 'vitest';
import { openTree } from '../../base/tree/nodeRecords';
import type { MindMapNode, MindMapRoot } from '../../base/tree/treeRecord';
import { locate, walkTree } from '../../base/tree/walkTree';
import { UnsavedChanges } from '../../base/unsavedChanges';
import { below } from './treeRows';
import { isNoNews, withUnsavedChanges } from './withUnsavedChanges';

vi.setConfig({ testTimeout: 120_000 });

type Word = [text: string, isBold?: boolean];

/** No word is part of another: they are told apart where texts were joined. */
const wordsOf = (text = ''): string[] => text.match(/[a-z]\d+z/g) ?? [];
/**
 * A missing name or remark turns into the text "undefined" here, which has no digit and so never
 * matches.
 */
const wordsIn = (tree: MindMapNode): string[] =>
  [...walkTree(tree)].flatMap(({ name, remark }) => wordsOf(`${name} ${remark?.htmlContent}`));

/**
 * Arguments run first, so children get lower numbers than their parent: the first row is r3, above
 * r1 and r2, with the words g31z to g34z. Each call gives the same ids, so both writers and the
 * store begin alike.
 */
const start = (): MindMapRoot => {
  let made = 0;
  const row = (...children: MindMapNode[]): MindMapNode => {
    const id = `r${++made}`;
    const name = [1, 2, 3, 4].map(i => `g${made}${i}z `).join('');
    return { id, name, html: `<p>${name}</p>`, children };
  };
  return { id: '1', name: '', html: '', children: [row(row(), row()), row(), row(row())] };
};

/** Somebody who writes on a device of their own. */
class Writer {
  readonly deleted = new Set<string>();
  tree = start();
  /**
   * The tree as it last came from the store or went to it: what both sides are compared with in a
   * merge.
   */
  private given = start();
  private readonly unsaved = new UnsavedChanges();
  private made = 0;

  constructor(readonly name: string) {}

  receive(newer: MindMapRoot): void {
    if (isNoNews(newer, this.given)) return;
    const trees = { newer, given: this.given, current: this.tree };
    const kept = withUnsavedChanges(trees, this.unsaved.sinceSaved());
    this.tree = structuredClone(kept ?? newer);
    this.given = newer;
    if (kept) this.unsaved.noteChange(walkTree(openTree(newer)), kept);
    else this.unsaved.saved(newer);
  }

  save(): MindMapRoot {
    this.unsaved.saved(this.tree);
    this.given = structuredClone(this.tree);
    return structuredClone(this.tree);
  }

  private newWord = (): string => `${this.name}${++this.made}z`;

  private read = ({ html = '' }: MindMapNode): Word[] =>
    [...html.matchAll(/(<b>)?([a-z]\d+z ?)/g)].map(([, bold, text]) => [text, Boolean(bold)]);

  private write(node: MindMapNode, words: Word[]): void {
    node.name = words.map(([text]) => text).join('');
    node.html = `<p>${words.map(([text, isBold]) => (isBold ? `<b>${text}</b>` : text)).join('')}</p>`;
  }

  private replace(node: MindMapNode, ...nodes: MindMapNode[]): void {
    const row = locate(this.tree, node.id)!.parent!.children!;
    row.splice(row.indexOf(node), 1, ...nodes);
  }

  /** Does one step to a row. */
  act(step: string, at: number, to: number): void {
    // The root is never acted on. With no rows left the remainder is NaN, and the step does
    // nothing.
    const [root, ...rows] = walkTree(this.tree);
    const node = rows[at % rows.length];
    if (!node) return;
    const before = structuredClone(this.tree);
    const words = this.read(node);
    // There is one place more than words: with four of them, 9 gives 4, behind the last, where
    // `replace` deletes nothing and only adds.
    const place = to % (words.length + 1);
    const target = [root, ...rows][to % (rows.length + 1)];
    const put = (moved: MindMapNode) => {
      // A target beneath the node would leave the tree together with it.
      if (locate(node, target.id)) return;
      this.replace(node);
      // Read only once the node is out of its row: if the target is its parent, a moved node would
      // otherwise stand there twice.
      target.children = [...below(target), moved];
    };
    const steps: Record<string, () => void> = {
      type: () => this.write(node, words.toSpliced(place, 0, [`${this.newWord()} `])),
      replace: () => {
        for (const [text] of words.slice(place, place + 1)) this.deleted.add(text.trim());
        this.write(node, words.toSpliced(place, 1, [`${this.newWord()} `]));
      },
      format: () =>
        this.write(
          node,
          words.map(([text, isBold], i) => [text, isBold || i === place]),
        ),
      remark: () => {
        node.remark = { htmlContent: `${node.remark?.htmlContent ?? ''}<p>${this.newWord()}</p>` };
      },
      // The children step into the place of the joined row, and none of its words counts as
      // deleted.
      join: () => {
        const above = rows[rows.indexOf(node) - 1];
        if (!above) return;
        this.write(above, [...this.read(above), ...words]);
        const remarks = [above, node].map(({ remark }) => remark?.htmlContent ?? '').join('');
        if (remarks) above.remark = { htmlContent: remarks };
        this.replace(node, ...below(node));
      },
      split: () => {
        // This id uses up a word that is never written as text, so the check at the end doesn't
        // expect it.
        const rest = { id: this.newWord(), children: node.children };
        this.write(rest, words.slice(place));
        this.write(node, words.slice(0, place));
        node.children = [];
        this.replace(node, node, rest);
      },
      move: () => put(node),
      /** What was cut comes back with new ids. */
      paste: () => {
        const copy = structuredClone(node);
        for (const each of walkTree(copy)) each.id = this.newWord();
        put(copy);
      },
      delete: () => {
        for (const word of wordsIn(node)) this.deleted.add(word);
        this.replace(node);
      },
    };
    steps[step]();
    this.unsaved.noteChange(walkTree(before), this.tree);
  }
}

/**
 * Who, what, at which row and to where. A step that is listed twice is drawn twice as often.
 */
const steps = fc.array(
  fc.tuple(
    fc.nat(1),
    fc.constantFrom(
      ...['type', 'type', 'replace', 'format', 'remark', 'join', 'split', 'move', 'paste', 'delete'],
      ...['receive', 'save', 'save'],
    ),
    fc.nat(30),
    fc.nat(30),
  ),
  { minLength: 2, maxLength: 24 },
);

test('whatever two write in the same lines, no word that neither has deleted is lost, and none stands twice', () =>
  fc.assert(
    fc.property(steps, row => {
      const writers = ['a', 'b'].map(name => new Writer(name));
      const words = new Set(wordsIn(start()));
      let stored = start();
      const save = (writer: Writer) => {
        writer.receive(structuredClone(stored));
        stored = writer.save();
      };
      for (const [who, step, at, to] of row) {
        const writer = writers[who];
        if (step === 'save') save(writer);
        else if (step === 'receive') writer.receive(structuredClone(stored));
        else writer.act(step, at, to);
        // Noted after each step, so that a word which a later merge drops is still missed at the
        // end.
        for (const word of wordsIn(writer.tree)) words.add(word);
      }
      // Two rounds are needed: b's first save takes in a's words, but only a's second one brings
      // b's back to a.
      for (const writer of [...writers, ...writers]) save(writer);

      const seen = wordsIn(stored);
      expect(seen, 'twice').toHaveLength(new Set(seen).size);
      const deleted = new Set(writers.flatMap(writer => [...writer.deleted]));
      // A word that either writer has deleted may be gone or still be there; both pass.
      expect([...words].filter(word => !deleted.has(word) && !seen.includes(word))).toEqual([]);
      expect(wordsIn(writers[0].tree)).toEqual(wordsIn(writers[1].tree));
    }),
    { numRuns: 500 },
  ));
