/*
 * Checks what the preview and the statistics say of small documents, by asking the commands
 * through a test editor.
 */
import { expect, test } from 'vitest';
import { ask, make, marked, openEditor, p } from '../../base/testing/testEditor';
import { plainContentCommand, statsCommand } from './noteInformationCommands';

test('the preview is the text of the document, without what is encrypted', () => {
  const view = openEditor(
    make('codeblock', 'let a;\nlet b;'),
    p(['pin ', make('crypt', [], { ciphertext: 'x', plaintext: 'SECRET', revealed: true })]),
    make('mathblock', [], { latex: btoa('x^2') }),
    make('foreigncontent', [], { vqml: '<svg><text>drawn</text></svg>' }),
  );
  // The line break in the code goes without a blank in its place, the encrypted part leaves only
  // "pin " before it, and the formula is decoded.
  expect(ask(view, plainContentCommand, 'plainContent')).toEqual({ content: 'let a;let b;pin x^2drawn' });
  expect(ask(view, statsCommand, 'stats')).toMatchObject({ firstLine: 'let a;', isEmpty: false });
});

test('a note of blanks has no preview', () => {
  expect(ask(openEditor(p(' '), p()), plainContentCommand, 'plainContent')).toEqual({
    content: '[EDITOR_EMPTY]',
  });
});

test('a link in several formats counts once', () => {
  const link: [string, object] = ['link', { href: 'https://a.test' }];
  // Bold splits the link into two text nodes with one address, which must count as 1.
  const view = openEditor(p([make('todo'), marked('a', link), marked('b', link, 'bold')]));
  expect(ask(view, statsCommand, 'stats')).toMatchObject({ link: 1, todo: 1 });
});
