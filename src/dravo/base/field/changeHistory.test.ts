/*
 * Plays random acts on a small field and keeps a model beside the history: a list of contents and
 * the index of the current one. An act that changes the content moves the model on, a step back or
 * forth moves only the index, and the field must then match the model. A second test gives the
 * history a flood of changes that nobody marked as a step.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { asideTag, ChangeHistory } from './ChangeHistory';

/**
 * Undo stands twice so that it is drawn in 2 of 13 cases, which gives redo more to bring back.
 */
const acts = [
  'write',
  'format',
  'add',
  'remove',
  'move',
  'draw',
  'tidy up',
  'park',
  'undo',
  'undo',
  'redo',
  'empty',
  'begin anew',
] as const;
/**
 * The numbers pick elements by remainder: with the six at the start, 8 gives 8 % 6 = 2, the list.
 * `alone` ends the step after a change, but before an undo or redo.
 */
const step = fc.record({
  act: fc.constantFrom(...acts),
  at: fc.nat(50),
  to: fc.nat(50),
  alone: fc.boolean(),
});

/** All that a save would hold: in which order an element names its attributes says nothing. */
const contentOf = (field: Element) =>
  field.innerHTML.replace(/(?: [\w-]+="[^"]*")+/g, attributes =>
    attributes
      .match(/ [\w-]+="[^"]*"/g)!
      .filter(each => !each.startsWith(' data-drawn'))
      .sort()
      .join(''),
  );
/** What the page has drawn beside it. */
const drawnIn = (field: Element) =>
  [...field.querySelectorAll('[data-drawn]')].map(each => [each, each.getAttribute('data-drawn')] as const);

test('each step back and forth leads to what was there, with the caret of its time, and leaves what is drawn', () => {
  fc.assert(
    fc.property(fc.array(step, { minLength: 2, maxLength: 25, size: 'max' }), steps => {
      // It has to be in the document, or the selection could not stand in it.
      const field = document.body.appendChild(document.createElement('div'));
      field.innerHTML = '<p>ab<b>cd</b></p><ul><li>ef</li><li>gh</li></ul><p>ij</p>';
      const history = new ChangeHistory(field);
      let states = [contentOf(field)];
      /** Where the caret stood as each step began. */
      const carets: [Node, number][] = [];
      let caret: [Node, number] = [field, 0];
      let now = 0;
      let isRunning = false;
      const selection = document.getSelection()!;
      const endStep = () => {
        history.record();
        isRunning = false;
      };
      try {
        for (const [number, { act, at, to, alone }] of steps.entries()) {
          // Looked up anew for each act, since earlier ones add and remove elements. When none is
          // left the remainder is NaN and `element` undefined: hence the field as a fallback.
          const elements = [...field.querySelectorAll('p, b, ul, li')];
          const element = elements[at % elements.length];
          const target = elements[to % elements.length];
          const before = contentOf(field);
          const drawn = drawnIn(field);
          if (act === 'draw') {
            history.unrecorded(() => element?.setAttribute('data-drawn', String(number)));
            expect(contentOf(field)).toBe(before);
          } else if (act === 'tidy up') {
            history.tidyUp(() => element?.toggleAttribute('data-tidy'));
            // Tidying makes no step: it alters the current state in place, and the index stays.
            states[now] = contentOf(field);
          } else if (act === 'park') {
            const parking = field.appendChild(document.createElement(asideTag));
            parking.textContent = 'x';
            endStep();
            parking.remove();
          } else if (act === 'begin anew') {
            history.clear();
            isRunning = false;
            states = [before];
            now = 0;
          } else if (act === 'undo' || act === 'redo') {
            // A running step is ended by the step back itself.
            if (alone) endStep();
            isRunning = false;
            const next = now + (act === 'undo' ? -1 : 1);
            // At the first state an undo gives -1, at the last a redo gives the length: neither is
            // in the list, so the history must refuse.
            expect(act === 'undo' ? history.canUndo() : history.canRedo(), `can ${act}`).toBe(next in states);
            expect(history[act]()).toBe(next in states);
            // Undone after that, it leads to where the caret stands now.
            if (act === 'redo') delete carets[now];
            if (next in states) now = next;
            expect(contentOf(field), act).toBe(states[now]);
            if (act === 'undo' && next in states && carets[now])
              expect([selection.anchorNode, selection.anchorOffset], 'the caret').toEqual(carets[now]);
            for (const [each, value] of drawn)
              if (field.contains(each)) expect(each.getAttribute('data-drawn'), 'what is drawn').toBe(value);
          } else {
            if (!isRunning) {
              // Only the first change of a step notes the caret; those that join a running step
              // leave it.
              const place: [Node, number] = [element ?? field, 0];
              selection.collapse(...place);
              history.noteCaret();
              caret = place;
            }
            history.markChanged();
            const text = element?.firstChild;
            // The act's number makes the written text differ from the earlier. An element can't be
            // moved behind itself or what it contains, so such a move is left out.
            if (act === 'write' && text instanceof Text) text.data += number;
            else if (act === 'write') (element ?? field).append(`${number}`);
            else if (act === 'empty') element?.replaceChildren();
            else if (act === 'format') element?.setAttribute('style', `color: rgb(${number}, 0, 0);`);
            else if (act === 'add') (element ?? field).before(document.createElement('p'), `${number}`);
            else if (act === 'remove') element?.remove();
            else if (element && !element.contains(target)) target.after(element);
            // Some acts change nothing, such as emptying an empty element, and count as no step.
            // With three states and the index at 1, a new step cuts the list to two and writes its
            // content at 2: nothing is left to redo.
            if (contentOf(field) !== before) {
              if (!isRunning) {
                carets[now] = caret;
                states.length = ++now;
              }
              isRunning = true;
              states[now] = contentOf(field);
            }
            if (alone || !isRunning) endStep();
          }
        }
        while (history.undo());
        expect(contentOf(field), 'undone to the start').toBe(states[0]);
        while (history.redo());
        expect(contentOf(field), 'redone to the end').toBe(states.at(-1));
        history.clear();
        expect([history.canUndo(), history.canRedo()]).toEqual([false, false]);
      } finally {
        // Also after a failure, since fast-check then runs the property again with shorter lists.
        history.stop();
        field.remove();
      }
    }),
    { numRuns: 200 },
  );
});

test('the page may draw ever so much at once', () => {
  const field = document.createElement('div');
  const history = new ChangeHistory(field);
  field.append('a');
  history.markChanged();
  history.record();
  // Not marked as a change, these are no step of their own: the one undo below goes past them to
  // the empty field.
  for (let at = 0; at < 150_000; at++) field.firstChild!.nodeValue = String(at);
  history.record();
  expect(history.undo()).toBe(true);
  expect(field.innerHTML).toBe('');
  history.stop();
});
