import { lineAsText, type ShownLine, shownLines } from '../../../common/testing/whatShows';

const isList = (part: string) => /^[uo]l/.test(part);
const isBox = (part: string) => /^vq-(?:callout|blockquote)/.test(part);
const isIndent = (part: string) => part.startsWith('indented');
const isAligned = (part: string) => part === 'center' || part === 'right';
const isFile = ({ text }: { text: string }) => text.startsWith('<vq-media');
const hasBox = (piece: { text: string } | undefined) => !!piece?.text.startsWith('<vq-todo');

/** The place of a line as this editor can have it. */
function placeHere(place: readonly string[], isRule: boolean): string[] {
  const cell = place.findIndex(part => part.startsWith('cell'));
  // A table leaves the box or list that it stands in.
  const around = place.filter((part, i) => cell < 0 || i < cell || !(isBox(part) || isList(part)));
  const whole = place.find(part => /^h\d|^vq-codeblock/.test(part));
  if (whole || isRule)
    return around.filter(
      part => part === whole || part.startsWith('cell') || (whole?.startsWith('h') && isAligned(part)),
    );
  const box = around.findIndex(isBox);
  const list = around.findIndex(isList);
  const inList = list >= 0 && (box < 0 || list < box);
  // Lists and boxes hold only themselves: the inner one leaves the outer.
  return around
    .filter((part, i) => {
      if (isBox(part)) return !inList && i === box;
      if (isList(part)) return inList && (box < 0 || i < box);
      return !isIndent(part) || inList || box < 0;
    })
    .map(part => {
      if (isIndent(part)) return 'indented';
      // When a table leaves a list, the lists in it begin with other markers.
      return isList(part) && cell >= 0 ? part.slice(0, 2) : part;
    });
}

/** What keeps its own looks here, whatever stands around it. */
function looksHere(looks: readonly string[], place: readonly string[]): string[] {
  const isSized = place.some(part => /^h\d/.test(part)) || looks.includes('family monospace');
  const isLink = looks.some(look => look.startsWith('link'));
  return looks.filter(
    look => !(isSized && look.startsWith('size')) && !(isLink && look.startsWith('colour')),
  );
}

/**
 * What a person would miss of a note in this editor. Its own ways are none: files stand between lines, headings
 * and code outside of lists, dates are written in one form, and hidden text comes last.
 */
export function whatStays(markup: string): string[] {
  const { lines, hidden } = shownLines(markup);
  const stays = lines.flatMap(({ place, pieces }): ShownLine[] => {
    const here = placeHere(place, pieces[0].text === '<hr>');
    const split: ShownLine[] = [];
    let line: ShownLine | undefined;
    for (const piece of pieces) {
      if (isFile(piece)) {
        split.push({ place: [], pieces: [piece] });
        line = undefined;
        continue;
      }
      if (!line) {
        line = { place: here, pieces: [] };
        split.push(line);
      }
      const isDate = piece.looks.some(look => look.includes('--vq-timestamp'));
      line.pieces.push({ text: isDate ? 'date' : piece.text, looks: looksHere(piece.looks, place) });
    }
    return split.filter(({ place, pieces }) => {
      const isChecked = place.some(part => part.startsWith('ul'));
      // One box makes a check list, in which each item has one.
      while (isChecked && hasBox(pieces[0]) && (pieces[0].text.endsWith('false>') || hasBox(pieces[1])))
        pieces.shift();
      const text = pieces
        .map(piece => piece.text)
        .join('')
        .trim();
      // A link that held only a file stays behind as its address.
      return text && !pieces.some(({ looks }) => looks.includes(`link ${text}`));
    });
  });
  return [...stays.map(lineAsText), ...hidden.sort().map(text => `hidden: ${text}`)];
}
