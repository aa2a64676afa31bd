import { escapeRegExp } from '../../base/text/escapeRegExp';

/** The names that hold the text, the earliest match first; then those that hold its characters in order. */
export function searchLanguages(names: readonly string[], text: string): string[] {
  const wanted = text.toLowerCase();
  if (!wanted) return [];
  const places = names.map(name => ({ name, at: name.toLowerCase().indexOf(wanted) }));
  const whole = places.filter(({ at }) => at >= 0).sort((a, b) => a.at - b.at);
  const inOrder = new RegExp([...wanted].map(character => `${escapeRegExp(character)}+`).join('.*'));
  const apart = places.filter(({ name, at }) => at < 0 && inOrder.test(name.toLowerCase()));
  return [...whole, ...apart].map(({ name }) => name);
}
