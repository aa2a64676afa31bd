/*
 * Checks the helpers for page elements, line rectangles and text fields against a real document.
 * Most tests write their own markup into the body, which is emptied after each one.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { platform } from '../config/platform';
import { clientRects, unionRect } from '../geometry/domGeometry';
import {
  findAncestorElement,
  fragmentToHtml,
  htmlToFragment,
  replaceElementTag,
  selectorPath,
} from './domNodes';
import { copyFromTextInput, insertIntoTextInput, isInsideTextInput } from './textFields';

afterEach(() => document.body.replaceChildren());

describe('page elements', () => {
  it('runs nothing of the HTML it reads', async () => {
    const ran = vi.fn();
    // An inline handler looks its names up on the global object, so the spy has to stand there to
    // be reached.
    Object.assign(globalThis, { ran });
    const fragment = htmlToFragment('<img src="x:" onerror="ran()"> <b>bold</b>');
    // Until a picture of the page has failed to load the same.
    await new Promise(onerror => Object.assign(new Image(), { onerror, src: 'x:' }));
    expect(ran).not.toHaveBeenCalled();
    // The image and the bold element; the blank between them is not kept as a node.
    expect(fragment.childNodes).toHaveLength(2);
    expect(fragmentToHtml(fragment)).toContain('<b>bold</b>');
    // Making the HTML moves the nodes out, so a fragment can be written only once.
    expect(fragment.childNodes).toHaveLength(0);
  });

  it('finds an element again by its path', () => {
    // The id begins with a digit, so "#1a" would not be a valid selector; the path must still lead
    // back to the element.
    document.body.innerHTML = '<p></p><p></p><p class="third"></p><div id="1a"><i></i><i></i></div>';
    const third = document.querySelector('.third')!;
    expect(selectorPath(third)).toBe('body > p:nth-of-type(3)');
    const inner = document.querySelector('i + i')!;
    expect(document.querySelector(selectorPath(inner)!)).toBe(inner);
  });

  it('stops looking for ancestors at the note', () => {
    document.body.innerHTML = '<section><vq-note><p><b>x</b></p></vq-note></section>';
    const note = document.querySelector('vq-note')!;
    // Even a condition that accepts everything finds nothing when the search starts at the note
    // itself.
    expect(findAncestorElement(note, () => true, undefined, true)).toBeNull();
    expect(findAncestorElement(note.querySelector('b'), e => e.tagName === 'SECTION')).toBeNull();
    // The search may start from a text node, not only from an element.
    expect(findAncestorElement(note.querySelector('b')!.firstChild, e => e.tagName === 'P')).not.toBeNull();
    const renamed = replaceElementTag(note.querySelector('p')!, 'h1') as HTMLElement;
    expect(note.innerHTML).toBe(renamed.outerHTML);
  });

  it('joins the pieces of a line', () => {
    const rects = [new DOMRect(0, 0, 50, 20), new DOMRect(40, 5, 50, 20), new DOMRect(0, 40, 1, 20)];
    const target = { getClientRects: () => rects } as unknown as Range;
    // The first two overlap, from 0 to 20 and from 5 to 25, and become one piece: the widest
    // extent across, but only the shared height from 5 to 20. The third, 1 pixel wide, is left
    // out.
    expect(clientRects(target)).toEqual([{ top: 5, bottom: 20, left: 0, right: 90, width: 90, height: 15 }]);
    // With no rectangles the edges stay at their infinite starting values.
    expect(unionRect()).toMatchObject({ left: Infinity, bottom: -Infinity });
  });

  it('keeps two lines of a scrolled note apart on Windows, where their bottoms are told as the page has them', () => {
    const rects = [new DOMRect(50, 10, 90, 20), new DOMRect(0, 40, 80, 20)];
    const target = { getClientRects: () => rects } as unknown as Range;
    platform.init('win');
    vi.spyOn(window, 'scrollY', 'get').mockReturnValue(500);
    // Measured before the platform and the spy are put back, and compared only afterwards, so a
    // failing comparison does not leave later tests on Windows. The bottoms include the scroll
    // offset: 30 + 500 = 530 and 60 + 500 = 560, while the heights stay 20.
    const lines = clientRects(target)!;
    vi.restoreAllMocks();
    platform.init('web');
    expect(lines).toMatchObject([
      { top: 10, bottom: 530, height: 20 },
      { top: 40, bottom: 560, height: 20 },
    ]);
  });

  it('puts a long text into a field at once', () => {
    const text = `${'line\n'.repeat(5000)}end`;
    document.body.innerHTML = '<textarea>ab</textarea>';
    const field = document.querySelector('textarea')!;
    const heard = vi.fn();
    field.oninput = () => heard(field.value);
    field.focus();
    field.setSelectionRange(1, 1);
    insertIntoTextInput(field, text);
    // One input event for the whole text, and the field already holds it when the event arrives.
    expect(heard.mock.calls).toEqual([[`a${text}b`]]);
    expect(field.selectionStart).toBe(1 + text.length);
    // The field holds text.length + 2 characters, so there is room for just one of the eight that
    // follow.
    field.maxLength = text.length + 3;
    insertIntoTextInput(field, '\n\nlonger');
    expect(field.textLength).toBe(field.maxLength);
  });

  it.each(['\n', 'c\n', 'c\r\n\r\nd\r\ne'])('puts %j into a field where the caret is, and says so', text => {
    document.body.innerHTML = '<textarea>a123456b</textarea>';
    const field = document.querySelector('textarea')!;
    let heard = '';
    field.oninput = () => {
      heard = field.value;
    };
    field.focus();
    field.setSelectionRange(1, 1);
    insertIntoTextInput(field, text);
    // A textarea's value has plain line feeds only, so "c\r\n\r\nd\r\ne" is read back as
    // "c\n\nd\ne".
    expect(heard).toBe(`a${text.replaceAll('\r', '')}123456b`);
  });

  it('types into a field as the user would', () => {
    document.body.innerHTML = '<vq-noteheader><input value="title"></vq-noteheader>';
    const input = document.querySelector('input')!;
    const changed = vi.fn();
    // The listener sits on the body, so the change event must bubble up from the field.
    document.body.addEventListener('change', changed, { once: true });
    input.setSelectionRange(1, 3);
    expect(copyFromTextInput(input).plain).toBe('it');
    input.type = 'password';
    // Nothing is handed out from a password field, though text is selected in it.
    expect(copyFromTextInput(input).plain).toBe('');
    input.type = 'text';
    insertIntoTextInput(input, 'AB');
    // "AB" replaces the selected "it" of "title", and the caret ends behind it, at 1 + 2 = 3.
    expect([input.value, input.selectionStart, changed.mock.calls.length]).toEqual(['tABle', 3, 1]);
    expect([isInsideTextInput(input), isInsideTextInput(document.body)]).toEqual([true, false]);
  });
});
