/*
 * Builds random lists of kept, dropped and added blocks, then checks the document that the
 * transaction ends with and where its mapping takes each kept block's start.
 */
import fc from 'fast-check';
import { EditorState } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { schema } from '../../base/testing/noteView';
import { replaceChanged } from './replaceChanged';

const { doc, p, callout } = schema.nodes;
const line = (text: string) => p.create(null, schema.text(text));

test('whatever others insert, delete and move, a place in a block that stays is still in that one', () => {
  const changes = fc.array(fc.record({ stays: fc.boolean(), added: fc.array(fc.constantFrom('a', 'b')) }), {
    minLength: 1,
    maxLength: 6,
  });
  fc.assert(
    fc.property(changes, rows => {
      const blocks = rows.map((_, i) => callout.create(null, line(`${i}`)));
      // Old blocks hold digits and added ones letters, so the two are never equal: blocks 0 and 1,
      // with only 0 staying and 'a' added behind it, become 0, a.
      const next = rows.flatMap(({ stays, added }, i) => [
        ...(stays ? [blocks[i]] : []),
        ...added.map(text => callout.create(null, line(text))),
      ]);
      const [before, after] = [blocks, next].map(content => doc.create(null, [line('first'), ...content]));
      const { tr } = EditorState.create({ doc: before });
      replaceChanged(tr, before, after);
      expect(tr.doc.eq(after)).toBe(true);
      before.forEach((block, pos, index) => {
        // Index 0 is the line 'first', which both documents have, so block i stands at index i +
        // 1.
        if (index && !rows[index - 1].stays) return;
        const { pos: now, deleted } = tr.mapping.mapResult(pos, 1);
        expect([deleted, tr.doc.nodeAt(now)?.textContent]).toEqual([false, block.textContent]);
      });
    }),
  );
});
