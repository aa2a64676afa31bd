/*
 * Checks which content may stand where, for ranges in a note and for containers given by name. The
 * range cases lay the same markup into one shared note, emptied after each test. The name cases
 * compare the answer together with what was logged.
 */
import { afterEach, expect, test } from 'vitest';
import { editorLog, type LogRecord } from '../log/editorLog';
import { itemAllowed, itemAllowedInRange } from './structureRules';

const note = document.body.appendChild(document.createElement('vq-note'));
afterEach(() => note.replaceChildren());

const across = (markup: string, from: string, to = from) => {
  note.innerHTML = markup;
  const range = document.createRange();
  range.setStart(note.querySelector(from)!, 0);
  range.setEnd(note.querySelector(to)!, note.querySelector(to)!.childNodes.length);
  return range;
};
const markup =
  '<p id="a">a</p><div class="vq-code"><p id="b">b</p></div><ul><li><p id="c">c</p></li></ul><table><tr><td id="d">d</td></tr></table><p id="e">e</p>';

// From #a to #b the note around both allows CMD_LIST, but the code block within the range takes
// only TEXT and CMD_CODE: false.
test.each([
  ['#a', '#a', 'TABLE', true],
  ['#b', '#b', 'CMD_CODE', true],
  ['#b', '#b', 'CMD_LIST', false],
  ['#a', '#b', 'CMD_LIST', false],
  ['#c', '#c', 'CMD_HR', true],
  ['#c', '#c', 'TABLE', false],
  ['#d', '#d', 'CMD_HR', false],
  ['#d', '#d', 'TYPE_LIST', true],
  ['#c', '#e', 'CMD_INDENT', true],
])('from %s to %s %s is allowed: %s', (from, to, item, isAllowed) => {
  expect(itemAllowedInRange(item, across(markup, from, to))).toBe(isAllowed);
});

// Each case misspells one name only, so exactly one line is logged.
test.each([
  ['TABEL', 'NOTE', 'unknown item type TABEL'],
  ['TABLE', 'NOET', 'unknown container type NOET'],
])('%s in %s is refused, and the log says why', (item, container, reason) => {
  const lines: string[] = [];
  const output = ({ level, message }: LogRecord) => lines.push(`${level} ${message}`);
  editorLog.outputs.add(output);
  const isAllowed = itemAllowed(item, container);
  // Taken off before the assertion, which throws on failure and would leave it on the shared log.
  editorLog.outputs.delete(output);
  expect([isAllowed, lines]).toEqual([false, [`SEVERE structure.itemAllowed: ${reason}`]]);
});
