export const removed = '#removed#';

/** Log key ("setup", "ec_" + command, "qcv_" + query, "noti_" + notification) to its secret fields; none: all of it. */
export type RedactionTable = { readonly [key: string]: readonly string[] };

/**
 * A copy of `value` without its secret fields: JSON text stays JSON text, an object an object. What
 * can't be redacted field by field is removed whole. `value` itself is never changed.
 */
export function filterFields(value: unknown, fields: readonly string[]): unknown {
  if (fields.length === 0) return removed;
  try {
    if (typeof value === 'string') return JSON.stringify(filterFields(JSON.parse(value), fields), null, 2);
    if (Array.isArray(value)) return value.map(entry => filterFields(entry, fields));
    const copy: Record<string, unknown> = { ...(value as object | undefined) };
    for (const field of fields) {
      const dot = field.indexOf('.');
      if (copy[field]) copy[field] = removed;
      else if (dot > 0)
        copy[field.slice(0, dot)] = filterFields(copy[field.slice(0, dot)], [field.slice(dot + 1)]);
    }
    return copy;
  } catch {
    return removed;
  }
}

/** For values that are nothing but a user's words, or hold them in too many places to name. */
export const whole = (kind: string, names: string): RedactionTable =>
  Object.fromEntries(names.split(' ').map(name => [`${kind}_${name}`, []]));

/** Titles that go through the host's dialogs, whichever program asks for them. */
const dialogs: RedactionTable = {
  ec_createtemplate: ['title'],
  ec_resolveFormDialog: [],
  noti_showFormDialog: ['formElements'],
  noti_showConfirmAlert: ['bodyText'],
};

/** The same payload goes to several programs: the note's words in it, and what gives access to the note or its user. */
const setup = [
  ...['resources.filename', 'resources.vqml', 'rte.resources'],
  ...['html', 'vqml', 'title', 'rte.html', 'rte.vqml', 'template.html', 'template.vqml'],
  ...['note.title', 'note.vqml', 'note.content', 'note.shareKey', 'user.authToken', 'user.businessAuthToken'],
];

export function createLogFilter(table: RedactionTable): (key: string, value: unknown) => unknown {
  const all: RedactionTable = { ...dialogs, ...table, setup: [...setup, ...(table.setup ?? [])] };
  return (key, value) => (Object.hasOwn(all, key) ? filterFields(value, all[key]) : value);
}
