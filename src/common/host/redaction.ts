export const removed = '#removed#';

/**
 * Log key to its secret fields; none: all of it. Beside "setup", "ec_" is a command's value, "arg_" a query's
 * argument, "qcv_" its answer and "noti_" a notification.
 */
export type RedactionTable = { readonly [key: string]: readonly string[] };

/**
 * A copy of `value` without its secret fields: JSON text stays JSON text, an object an object. What
 * can't be redacted field by field is removed whole. `value` itself is never changed.
 */
export function filterFields(value: unknown, fields: readonly string[]): unknown {
  if (fields.length === 0) return removed;
  try {
    if (typeof value === 'string') {
      const parsed = JSON.parse(value);
      // Without any of the fields it is no record, but a user's own words that read like JSON.
      const isRecord = fields.some(field => Object.hasOwn(Object(parsed), field.split('.')[0]));
      return isRecord ? JSON.stringify(filterFields(parsed, fields), null, 2) : removed;
    }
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

/** Fields that hold, wherever they stand, what gives access, as addresses may, or what a user has written. */
const secretNames = new Set(
  (
    'authToken businessAuthToken auth token shareKey hint plainText cryptInfo href link url src ' +
    'title content html vqml yDoc commentYDoc plain text firstLine quote latex data mark marks filename newname ' +
    'currentName taskName speakerName dialogueData userText bookText formElements bodyText'
  ).split(' '),
);

/** A copy of the value, which may be JSON text, without any field of such a name. */
export function withoutSecrets(value: unknown): unknown {
  if (typeof value === 'string' && /^\s*[[{]/.test(value)) {
    try {
      return JSON.stringify(withoutSecrets(JSON.parse(value)), null, 2);
    } catch {
      return removed;
    }
  }
  if (Array.isArray(value)) return value.map(withoutSecrets);
  if (typeof value !== 'object' || value === null) return value;
  const fields = Object.entries(value).map(([name, field]) => [
    name,
    field && field !== true && secretNames.has(name) ? removed : withoutSecrets(field),
  ]);
  return Object.fromEntries(fields);
}

/** What the host knows by the same names, whichever program it talks to. */
const shared: RedactionTable = {
  ...whole('ec', 'inserthtml inserttext title summary updatetoken search find findBlock replace accentuate'),
  ...whole('ec', 'applytemplate aiformatresult context context-info contextInfo graph createlink linkinfo'),
  ...whole('ec', 'updateUserInfo resolveFormDialog'),
  // A host may hand over the bare text, too.
  ec_content: ['content'],
  ec_paste: ['value', 'values'],
  ...whole('qcv', 'title summary aiformatrequest exportWord'),
  qcv_content: ['value'],
};

export function createLogFilter(table: RedactionTable): (key: string, value: unknown) => unknown {
  const all: RedactionTable = { ...shared, ...table };
  return (key, value) => {
    // A host may ask whether a command could run with the very value that it would hand over.
    const name = key.replace(/^arg_/, 'ec_');
    return withoutSecrets(Object.hasOwn(all, name) ? filterFields(value, all[name]) : value);
  };
}
