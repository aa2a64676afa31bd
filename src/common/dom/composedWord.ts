import { fieldInUse } from './fieldInUse';

/** What a form field holds is no part of the page's text. */
const caretNode = () => fieldInUse() ?? getSelection()?.focusNode;

const plain = (text = '') => text.replaceAll('\u00a0', ' ');

function stands(word: string, place: Node | null | undefined): boolean {
  if (!place?.isConnected) return false;
  if (place instanceof HTMLInputElement || place instanceof HTMLTextAreaElement)
    return plain(place.value).includes(plain(word));
  let line = place instanceof Element ? place : place.parentElement;
  while (line && getComputedStyle(line).display.startsWith('inline')) line = line.parentElement;
  return plain(line?.textContent ?? '').includes(plain(word));
}

/**
 * Tells that a composed word is gone from under its input method: taken back letter by letter, undone, or deleted
 * with its line. The browser keeps quiet about that. Returns what ends this.
 */
export function hearOfGoneWord(field: HTMLElement, onGone: () => void): () => void {
  let word = '';
  let place: Node | null | undefined;
  let watch: ReturnType<typeof setInterval> | undefined;
  const rest = () => {
    clearInterval(watch);
    watch = undefined;
  };
  const look = () => {
    if (stands(word, place)) return;
    rest();
    onGone();
  };
  const onComposition = ({ type, data }: CompositionEvent) => {
    [word, place] = [data, caretNode()];
    if (type === 'compositionend') rest();
    else watch ??= setInterval(look, 1000);
  };
  const onInput = ({ inputType, isComposing }: InputEvent) => {
    place = isComposing || /Composition/.test(inputType) ? caretNode() : undefined;
  };
  const events = ['compositionstart', 'compositionupdate', 'compositionend'] as const;
  for (const event of events) field.addEventListener(event, onComposition);
  field.addEventListener('input', onInput as EventListener);
  return () => {
    rest();
    for (const event of events) field.removeEventListener(event, onComposition);
    field.removeEventListener('input', onInput as EventListener);
  };
}
