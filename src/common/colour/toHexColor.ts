const rgb = /^rgba?\((\d+), ?(\d+), ?(\d+)(?:, ?[\d.]+)?\)$/;

/** Writes short hex and rgb() colours as "#rrggbb"; anything else comes back as it is. */
export function toHexColor<T>(value: T): T | string {
  if (typeof value !== 'string') return value;
  if (/^#[0-9a-f]{3}$/i.test(value)) return value.replace(/[0-9a-f]/gi, digit => digit + digit);
  const channels = rgb.exec(value)?.slice(1);
  if (!channels) return value;
  return `#${channels.map(channel => Math.min(Number(channel), 255).toString(16).padStart(2, '0')).join('')}`;
}
