/** An answer grows in the note while somebody writes there: each letter of both stands there once, in its order. */
import fc from 'fast-check';
import { Plugin, Selection } from 'prosemirror-state';
import { expect, test, vi } from 'vitest';
import { p, shape } from '../../base/testing/noteView';
import { AIWriter } from '../gateway/AIWriter';
import { withBold, withoutBegunLine } from '../gateway/growingText';
import { openAnswerNote } from '../testing/openAnswerNote';
import { claimReshapedBlocks } from './claimReshapedBlocks';
import { releaseSplitBlocks } from './releaseSplitBlocks';

// Each of the 400 runs below opens a note of its own and types into it step by step.
vi.setConfig({ testTimeout: 120_000 });

/** What somebody writes can't be taken for the answer's. */
const own = (i: number) => String.fromCharCode(0x4e00 + i);

/**
 * Apart from the x of a ticked item, no letter stands in two of these blocks, so a lost or
 * misplaced one shows when the texts are compared.
 */
const block = fc.constantFrom(
  'ab **cd ef** gh',
  'ij',
  '# kl mn',
  '- op qr\n- st',
  '1. uv\n2. wx yz',
  '> AB CD',
  'EF GH',
  '- [ ] IJ\n- [x] KL',
  '---',
);
/**
 * `at` is a share of the note's size, from 0 to 0.999, because the note has another size at each
 * step. Half of the acts write, and `grows` may be 0: then the same text is given again.
 */
const step = fc.record({
  /** So many letters come. */
  grows: fc.nat(12),
  act: fc.constantFrom('nothing', 'write', 'write', 'write', 'Enter', 'bold'),
  at: fc.nat(999).map(part => part / 1000),
});

test('letters that somebody writes into a growing answer, or beside it, stay, and so do its own', () => {
  fc.assert(
    fc.property(
      fc.array(block, { minLength: 1, maxLength: 4 }),
      fc.array(step, { minLength: 1, maxLength: 8, size: 'max' }),
      (blocks, steps) => {
        const view = openAnswerNote([p('above'), p('|'), p('below')]);
        // Only where nothing is claimed are split blocks released, so one change never gets both.
        const appendTransaction: Plugin['spec']['appendTransaction'] = (...change) =>
          claimReshapedBlocks(...change) ?? releaseSplitBlocks(...change);
        view.updateState(
          view.state.reconfigure({ plugins: [...view.state.plugins, new Plugin({ appendTransaction })] }),
        );
        const writer = new AIWriter(view);
        const answer = blocks.join('\n\n');
        const requestInfo = { requestId: 'r' };
        const grow = (length: number) => {
          const come = answer.slice(0, length);
          // With 8 letters of 'ab **cd ef** gh', `come` ends inside the bold words. Only the whole
          // answer goes in untouched.
          const safeMessageText = length < answer.length ? withoutBegunLine(withBold(come)) : answer;
          writer.appendAIBlockToView({ safeMessageText, requestInfo } as never);
        };
        let length = 3;
        let written = 0;
        const done: string[] = [];
        grow(length);
        for (const { grows, act, at } of steps) {
          const { tr, doc, schema } = view.state;
          // The share may fall between two blocks, where no caret can stand: the nearest selection
          // is taken.
          const $at = Selection.near(doc.resolve(Math.floor(at * doc.content.size))).$from;
          // Bold runs from the line's start to the place. Enter splits only lines directly in the
          // note, so in a list or quote it changes nothing.
          if (act === 'write') tr.insertText(own(written++), $at.pos);
          else if (act === 'bold') tr.addMark($at.start(), $at.pos, schema.marks.bold.create());
          else if (act === 'Enter' && $at.depth === 1) tr.split($at.pos);
          view.dispatch(tr);
          done.push(`${act} ${shape(view)}`);
          length += grows;
          grow(length);
          done.push(`grown ${shape(view)}`);
        }
        // However few letters the steps brought, the answer ends complete.
        grow(answer.length);
        view.state.doc.check();
        const text = view.state.doc.textContent;
        const found = {
          answer: text.replace(/[^a-z]/gi, ''),
          own: text
            .replace(/[^\u4e00-\u9fff]/g, '')
            .split('')
            .sort()
            .join(''),
        };
        // A tick is no text in the note, so its x is taken out. Places are random, hence own
        // letters are compared sorted: their codes count up from the first, as `own` made them.
        const expected = {
          answer: `above${answer.replace(/\[x]/g, '').replace(/[^a-z]/gi, '')}below`,
          own: Array.from({ length: written }, (_, i) => own(i)).join(''),
        };
        done.push(`end ${shape(view)}`);
        expect(found, done.join('\n')).toEqual(expected);
        writer.stop();
        view.destroy();
      },
    ),
    { numRuns: 400 },
  );
});
