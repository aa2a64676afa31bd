/*
 * Checks `replaceChanged` with generated edits in which blocks stay, are written in, go or are
 * added. The result must equal the wanted note, and each old block's position must lead to that
 * same block or count as deleted.
 */
import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { schema } from '../testing/noteView';
import { replaceChanged } from './replaceChanged';

const { doc, p, callout } = schema.nodes;
const line = (text: string) => p.create(null, schema.text(text));

test('whatever others insert, delete and move, a place in a block that stays is still in that one, and in no other', () => {
  const change = fc.record({
    stays: fc.boolean(),
    isWrittenIn: fc.boolean(),
    added: fc.array(fc.constantFrom('a', 'b'), { maxLength: 2 }),
  });
  const changes = fc.array(change, { minLength: 1, maxLength: 6 });
  fc.assert(
    fc.property(changes, rows => {
      const blocks = rows.map((_, i) => callout.create(null, line(`${i}`)));
      // A block that is written in keeps its number as its name. Each added one gets a fresh
      // object, so two added `a` stay different though their content is equal.
      const names = new Map<Node, unknown>(blocks.map((block, i) => [block, i]));
      const named = (text: string, name: unknown) => {
        const block = callout.create(null, line(text));
        names.set(block, name);
        return block;
      };
      const next = rows.flatMap(({ stays, isWrittenIn, added }, i) => [
        ...(stays ? [isWrittenIn ? named(`${i}!`, i) : blocks[i]] : []),
        ...added.map(text => named(text, {})),
      ]);
      const [before, after] = [blocks, next].map(content => doc.create(null, [line('first'), ...content]));
      const { tr } = EditorState.create({ doc: before });
      replaceChanged(tr, before, after, block => names.get(block) ?? block);
      expect(tr.doc.eq(after)).toBe(true);
      before.forEach((block, pos, index) => {
        const { stays, isWrittenIn } = rows[index - 1] ?? { stays: true };
        // Side 1 asks about what stands behind the position: with block 0 deleted and block 1
        // kept, the place of 1 moves to where 0 began, yet doesn't count as deleted.
        const { pos: now, deleted } = tr.mapping.mapResult(pos, 1);
        expect(deleted).toBe(!stays);
        if (stays)
          expect(tr.doc.nodeAt(now)?.textContent).toBe(`${block.textContent}${isWrittenIn ? '!' : ''}`);
      });
    }),
  );
});
