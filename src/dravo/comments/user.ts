/*
 * Reads user records out of shared maps and derives an initial and a colour for each person. Both
 * are cached by name, so people of one name share them. An entry that is not itself a shared map
 * is skipped, and the search runs over the records that remain.
 */
import { Map as SharedMap } from 'yjs';
import type { UserRecord } from '../base/editor/CommentingState';

const palette = (
  '#486460 #84608b #607d8b #666666 #7d6258 #b9512a #ff7732 #ffa900 #ffc33e #ac1779 #eb4f44 #95ca2f ' +
  '#45cd66 #35a951 #32c8c3 #429ddd #25b0ee #4a63d8 #7844ff #cf44fe #f9475d #f3319e #973ded #6e12ca'
).split(' ');

const initials = new Map<string, string>();
const colors = new Map<string, string>();
let pool: string[] = [];

const removeDiacritics = (text: string) => text.normalize('NFD').replace(/[\u0300-\u036f]/g, '');

export function getInitial(name: string): string {
  if (!initials.has(name)) {
    // "Émile Zola" gives EZ. A part that does not begin with a to z gives no letter, and if that
    // is the first part the result is "?". A third part is ignored.
    const [first, second] = removeDiacritics(name.toLowerCase())
      .split(' ')
      .map(part => /^[a-z]/.exec(part)?.[0].toUpperCase());
    initials.set(name, first ? first + (second ?? '') : '?');
  }
  return initials.get(name)!;
}

/** A name keeps its colour for the page's life; none comes twice before all have come once. */
export function getColor(name: string): string {
  if (!name) return '';
  if (!colors.has(name)) {
    // A copy, because splice empties the pool; the 25th name starts a new round.
    if (!pool.length) pool = [...palette];
    colors.set(name, pool.splice(Math.floor(Math.random() * pool.length), 1)[0]);
  }
  return colors.get(name)!;
}

/** Peers write these maps: what is no text or number counts as missing. */
export function textIn(entry: SharedMap<unknown>, key: string): string | undefined {
  const value = entry.get(key);
  return typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;
}

export function read(users: unknown, key: string): UserRecord | null {
  const entry: unknown = users instanceof SharedMap ? users.get(key) : null;
  if (!(entry instanceof SharedMap)) return null;
  const text = (name: string) => textIn(entry, name);
  // Empty text falls through to the next key, just as missing text does.
  const name = text('Name') || text('name') || '';
  return {
    id: text('id') || text('CorvantaUserID') || key,
    name,
    initial: getInitial(name),
    color: getColor(name),
    username: text('username'),
    email: text('email'),
    photoUrl: text('photoUrl'),
    title: text('title'),
    location: text('location'),
  };
}

export function readMany(users: unknown, field: keyof UserRecord): Record<string, UserRecord> {
  // Without a prototype, a key such as "constructor" is a plain entry like the others.
  const records: Record<string, UserRecord> = Object.create(null);
  for (const key of users instanceof SharedMap ? users.keys() : []) {
    const record = read(users, key);
    // Of two entries with the same value in this field, the later one stays.
    if (record) records[record[field] || key] = record;
  }
  return records;
}

/** The users one of whose names begins so. */
export function matchUsers(users: unknown, query: string): UserRecord[] {
  const fold = (text = '') => removeDiacritics(text.toLowerCase());
  const start = fold(query);
  // "be" finds "Anton Berg" by the second part of the name. An empty query matches everyone who
  // has a username.
  return Object.values(readMany(users, 'id')).filter(
    ({ name, username, email }) =>
      username && [username, email, name, ...name.split(' ')].some(text => fold(text).startsWith(start)),
  );
}
