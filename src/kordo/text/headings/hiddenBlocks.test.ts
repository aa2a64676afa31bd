import fc from 'fast-check';
import { expect, test } from 'vitest';
import { block, p, schema } from '../../base/testing/noteView';
import { computeHiddenBlocks } from './hiddenBlocks';

const heading = fc.record({ level: fc.integer({ min: 1, max: 6 }), opened: fc.constantFrom(0, 1) });

test('hidden is what stands under a folded heading', () => {
  fc.assert(
    fc.property(fc.array(fc.option(heading), { maxLength: 12 }), blocks => {
      const isHidden = (index: number) => {
        let level = blocks[index]?.level ?? 7;
        for (let i = index - 1; i >= 0; i--) {
          const above = blocks[i];
          if (!above || above.level >= level) continue;
          if (!above.opened) return true;
          level = above.level;
        }
        return false;
      };
      const nodes = blocks.map(attrs => (attrs ? block('h', attrs, 'a') : p('a')));
      const doc = schema.nodes.doc.create(null, nodes);
      const hidden = computeHiddenBlocks(doc).map(({ from }) => doc.resolve(from).index());
      expect(hidden).toEqual([...blocks.keys()].filter(isHidden));
    }),
  );
});
