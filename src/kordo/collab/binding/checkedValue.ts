import { isRecord } from '../../../common/data/isRecord';
import type { AttrSpec } from '../../base/schema/specTypes';

/** Data has the form of its default: a list holds records, and a record's fields keep their types. */
function likeDefault(usual: unknown, value: unknown): unknown {
  if (Array.isArray(usual)) return Array.isArray(value) && value.every(isRecord) ? value : undefined;
  if (!isRecord(usual)) return value;
  if (!isRecord(value)) return;
  const wrong = Object.keys(usual).filter(
    name => name in value && (typeof value[name] !== typeof usual[name] || value[name] === null),
  );
  return wrong.length ? { ...value, ...Object.fromEntries(wrong.map(name => [name, usual[name]])) } : value;
}

function typed({ type, also, default: usual }: AttrSpec, value: unknown): unknown {
  const kind = typeof value;
  if (kind === 'number' && !Number.isFinite(value)) return;
  if (also?.some(other => other === kind)) return value;
  const meant = type ?? (usual === null || usual === undefined ? 'string' : typeof usual);
  if (meant === 'object') return likeDefault(usual, value);
  if (meant === kind) return value;
  // Note markup holds numbers and truths as text too, and a client may hand them on as it read them.
  if (meant === 'string' && kind === 'number') return String(value);
  if (meant === 'number' && kind === 'string' && /^-?\d+(?:\.\d+)?$/.test(value as string))
    return Number(value);
  if (meant === 'boolean' && (value === 'true' || value === 'false')) return value === 'true';
}

/** A value from outside as an attribute may hold it; undefined where the default must take its place. */
export function checkedValue(spec: AttrSpec, value: unknown): unknown {
  if (value === null || value === undefined) return spec.default === null ? null : undefined;
  if (spec.read) return spec.read(value);
  const checked = typed(spec, value);
  return checked !== undefined && spec.allows?.(checked) === false ? undefined : checked;
}
