/*
 * Checks folding against random notes made of paragraphs and headings. The first test compares the
 * computed hidden blocks with a simple upward search; the second relies on that computation to
 * check what a folded heading takes along and what opening its ancestors reveals.
 */
import fc from 'fast-check';
import { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { expect, test } from 'vitest';
import {
  dropPointAfterFoldedSection,
  openFoldedAncestors,
  selectFoldedSection,
} from '../../base/blocks/headingFolds';
import { editorConfig } from '../../base/config/editorConfig';
import { block, p, schema } from '../../base/testing/noteView';
import { computeHiddenBlocks } from './hiddenBlocks';

/**
 * An `opened` of 0 is a folded heading and 1 an open one; `fc.option` below adds null, which
 * becomes a paragraph.
 */
const heading = fc.record({ level: fc.integer({ min: 1, max: 6 }), opened: fc.constantFrom(0, 1) });

test('hidden is what stands under a folded heading', () => {
  fc.assert(
    fc.property(fc.array(fc.option(heading), { maxLength: 12, size: 'max' }), blocks => {
      // Walks up through ever higher headings until a folded one turns up. With a folded h1, an
      // open h2 and a paragraph, the level goes from 7 to 2, and then the h1 hides the paragraph.
      // With a folded h2 above an open h1, the level drops to 1 and the h2 no longer counts.
      const isHidden = (index: number) => {
        // 7 is below every heading level, so any heading can hold a paragraph.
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

test('what a folded heading hides goes along with it, and opens where somebody goes, with no other fold', () => {
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  const hiddenIn = (state: EditorState) => computeHiddenBlocks(state.doc).map(({ from }) => from);
  fc.assert(
    fc.property(fc.array(fc.option(heading), { minLength: 2, maxLength: 10 }), blocks => {
      const noteOf = (opened: (index: number) => number) => {
        // All headings share one id, so it can't tell them apart; the differing texts make a wrong
        // section show up in the comparison.
        const nodes = blocks.map((attrs, i) =>
          attrs ? block('h', { ...attrs, opened: opened(i), blockId: 'parted' }, `${i}`) : p(`${i}`),
        );
        return EditorState.create({ doc: schema.nodes.doc.create(null, nodes) });
      };
      for (const [index, attrs] of blocks.entries()) {
        // Gives 0 for this block alone, so it is the only fold in the note.
        const state = noteOf(i => Number(i !== index));
        const { doc } = state;
        const start = doc.resolve(0).posAtIndex(index);
        const hidden = hiddenIn(state);
        if (attrs) {
          // The end of the last hidden block, or null when nothing is hidden. Each block here has
          // size 3, so a folded first heading that hides only the block at 3 ends at 6.
          const end = hidden.length ? hidden.at(-1)! + doc.nodeAt(hidden.at(-1)!)!.nodeSize : null;
          const taken = selectFoldedSection(state, 'parted', doc.child(index));
          expect(taken?.slice.content.toString()).toBe(
            end === null ? undefined : doc.slice(start, end).content.toString(),
          );
          expect(dropPointAfterFoldedSection(doc.resolve(start + 1))?.insertPos).toBe(end ?? undefined);
        }
        // Stands in for an editor view with just a state and a `dispatch` that replaces it.
        const view = {
          state: noteOf(i => blocks[i]?.opened ?? 1),
          dispatch(tr: EditorState['tr']) {
            view.state = view.state.apply(tr);
          },
        };
        const before = hiddenIn(view.state);
        openFoldedAncestors(view as unknown as EditorView, start + 1);
        const after = hiddenIn(view.state);
        expect(after).not.toContain(start);
        // A block that was visible already needs no fold opened, so the hidden ones must stay
        // exactly as they were.
        if (!before.includes(start)) expect(after).toEqual(before);
      }
    }),
  );
});
