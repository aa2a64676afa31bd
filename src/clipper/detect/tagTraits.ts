/*
 * Answers which of the `parseOptions` lists a node's tag is in. `tagTraits` gives one shared
 * object for all texts and one for whatever is neither text nor element; elements go through a map
 * that `traitsOfName` fills on first sight of a name. Callers get the shared objects themselves,
 * and a list changed later has no effect on names already looked up.
 */
import { nodeName, nodeType } from '../page/dom';
import { parseOptions } from './parseOptions';

/** The option lists that a tag belongs to, looked up once per name. */
export interface TagTraits {
  /** Lower case; `#text` for texts, `#invalid` for what is neither text nor element. */
  name: string;
  ignored: boolean;
  container: boolean;
  selfClosing: boolean;
  hideable: boolean;
  unwrapped: boolean;
  linkDensity: boolean;
  floating: boolean;
  heading: boolean;
}

const traits = new Map<string, TagTraits>();

function traitsOfName(name: string): TagTraits {
  return {
    name,
    ignored: name === '#invalid' || parseOptions._elements_ignore.has(name),
    container: parseOptions._elements_container.has(name),
    selfClosing: parseOptions._elements_self_closing.has(name),
    hideable: parseOptions._elements_visible.has(name),
    unwrapped: parseOptions._elements_ignore_tag.has(name),
    linkDensity: parseOptions._elements_link_density.has(name),
    floating: parseOptions._elements_floating.has(name),
    heading: /^h[1-6]$/.test(name),
  };
}

const text = traitsOfName('#text');
const invalid = traitsOfName('#invalid');

export function tagTraits(node: Node): TagTraits {
  const type = nodeType(node);
  if (type === 3) return text;
  if (type !== 1) return invalid;
  const written = nodeName(node);
  // Keyed by the name as written: `DIV` and `div` get an entry each, and a known spelling skips
  // the lower-casing.
  let found = traits.get(written);
  if (!found) {
    found = traitsOfName(written.toLowerCase());
    traits.set(written, found);
  }
  return found;
}
