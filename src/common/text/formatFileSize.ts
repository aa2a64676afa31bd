const units = ['B', 'KB', 'MB', 'GB', 'TB'];

/** A size in bytes as people read it: "1.5 MB". */
export function formatFileSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes < 0) return '';
  let size = bytes;
  let unit = 0;
  while (size >= 1024 && unit < units.length - 1) {
    size /= 1024;
    unit += 1;
  }
  return `${Number(size.toFixed(unit > 1 ? 1 : 0))} ${units[unit]}`;
}
