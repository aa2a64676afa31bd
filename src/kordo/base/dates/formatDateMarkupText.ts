const two = (value: number) => String(value).padStart(2, '0');

/** A date chip's text for readers that don't know chips, in the device's time zone. */
export function formatDateMarkupText(timestamp: number | string, type: string): string {
  const date = new Date(typeof timestamp === 'string' ? Number.parseInt(timestamp, 10) : timestamp);
  if (Number.isNaN(date.getTime())) return '';
  const day = `${String(date.getFullYear()).padStart(4, '0')}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
  return type === 'datetime' ? `${day} ${two(date.getHours())}:${two(date.getMinutes())}` : day;
}
