/*
 * Plays random series of presses and edits against useAudioMarks in an opened note, with a plain
 * Map as the model of what should be stored. Each step sets the playhead, draws, acts on the hook
 * and the Map alike, draws again and compares the marks stored on the node with the Map. The
 * variable open holds the mark whose field would be open, and later writes go to it.
 */
import fc from 'fast-check';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { block, openNote, p } from '../../base/testing/noteView';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { type AudioMark, decodeMarks, encodeMarks } from './audioMarks';
import { type AudioMarks, useAudioMarks } from './useAudioMarks';
import type { Recording } from './useRecording';

/**
 * Doubled names come up more often, and only five moments exist, so that steps often meet at the
 * same one. The text with dollar signs would change if it went through a string replacement as a
 * pattern.
 */
const presses = fc.array(
  fc.record({
    what: fc.constantFrom('press', 'press', 'open', 'save', 'save', 'end', 'remove', 'line', 'other'),
    time: fc.nat(4),
    text: fc.constantFrom('', 'a', 'b c', '章节', "$&5 $' $1"),
  }),
  { maxLength: 20, size: 'max' },
);

interface ProbeProps {
  block: object;
  time: number;
  take: (marks: AudioMarks) => void;
}
/**
 * A hook needs a component to run in; this one hands its result out at each render. Its moveTo
 * does nothing, since the test sets the time itself.
 */
function Probe({ block, time, take }: ProbeProps) {
  const recording = { ready: true, time, now: () => time, moveTo() {} };
  take(useAudioMarks(block as NodeViewProps, recording as unknown as Recording));
  return null;
}

test('each memo of a recording is what was written last at its moment, and stays with the recording', () =>
  fc.assert(
    fc.property(presses, row => {
      const view = openNote(
        [],
        [p('above'), block('audio', { hash: 'h' }), block('audio', { hash: 'other' })],
      );
      const root = createRoot(document.createElement('div'));
      let marks!: AudioMarks;
      let time = 0;
      // Counted from the end, where the two audio nodes take one place each, so it still holds
      // after lines are inserted above.
      const getPos = () => view.state.doc.content.size - 2;
      const node = () => view.state.doc.nodeAt(getPos())!;
      const take = (now: AudioMarks) => {
        marks = now;
      };
      // flushSync renders at once, so marks is up to date when the next step reads it. The block
      // is made anew because each change of the note replaces its node.
      const draw = () =>
        flushSync(() =>
          root.render(<Probe block={{ view, node: node(), getPos }} time={time} take={take} />),
        );

      const known = new Map<number, string>();
      let open: AudioMark | null = null;
      const end = (text: string) => {
        if (!open) return;
        const mark = open;
        open = null;
        flushSync(() => marks.finish(mark, text));
        known.set(mark.time, text);
      };
      for (const [i, press] of row.entries()) {
        time = press.time;
        draw();
        const { what, text } = press;
        if (what === 'line') view.dispatch(view.state.tr.insert(0, p('line')));
        else if (what === 'press') {
          // The button takes the focus from the field, whose text is written then.
          end(text);
          // 9 lies outside the generated times of 0 to 4, so the playhead is on no mark there.
          time = 9;
          draw();
          // Where one has just written, it would take nothing away.
          time = press.time;
          draw();
          const isNew = !known.has(time);
          // The time stamps lie 5000 apart for each step, so that two presses don't look like one.
          flushSync(() => marks.toggle({ timeStamp: i * 5000 }));
          if (isNew) known.set(time, '');
          else known.delete(time);
          open = isNew ? marks.editing : null;
          expect(open?.time).toBe(isNew ? time : undefined);
        } else if (what === 'open' && known.has(time)) {
          end(text);
          draw();
          // The mark is taken from the list as just drawn, after the earlier field was finished.
          flushSync(() => marks.edit(marks.list.find(mark => mark.time === time)!));
          open = marks.editing;
        } else if (what === 'save' && open) {
          marks.write(open, text);
          known.set(open.time, text);
        } else if (what === 'other' && !known.has(time)) {
          // Another's memo has come, and the host saves before it is drawn.
          const all = [...decodeMarks(node().attrs.marks), { time, text: 'other' }];
          // Changes the node without the hook and without drawing, so the write below starts from
          // an outdated list and must still keep this memo.
          view.dispatch(view.state.tr.setNodeAttribute(getPos(), 'marks', encodeMarks(all)));
          known.set(time, 'other');
          if (open) {
            marks.write(open, text);
            known.set(open.time, text);
          }
        } else if (what === 'end') end(text);
        else if (what === 'remove' && !open && known.has(time)) {
          marks.remove(time);
          known.delete(time);
        }
        draw();
        const expected = [...known].map(([time, text]) => ({ time, text })).sort((a, b) => a.time - b.time);
        expect(decodeMarks(node().attrs.marks)).toEqual(expected);
        // The second audio node must stay without marks, which shows that nothing was written to
        // the neighbour.
        expect(view.state.doc.lastChild!.attrs.marks).toBeFalsy();
      }
      root.unmount();
    }),
    { numRuns: 30 },
  ));
