import { randomBase64UrlIdWithBytes } from '../document/ids';

function draw(): string {
  const { str } = randomBase64UrlIdWithBytes();
  let id = '';
  for (let i = 0; i < str.length; i += 2) id += str[i];
  return id;
}

/** A fresh block identifier, which joins the set of those that exist. */
export function newBlockId(existing?: Set<string>): string {
  let id = draw();
  while (existing?.has(id)) id = draw();
  existing?.add(id);
  return id;
}
