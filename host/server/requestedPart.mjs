/** What of so many bytes the browser asks for, and what to tell it: a player fetches only where it is wound to. */
export function requestedPart({ headers: { range = '' } }, size) {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
  const start = Number(first);
  const end = Math.min(Number(last || size), size - 1);
  if (!(start <= end))
    return {
      status: 200,
      start: 0,
      end: size,
      headers: { 'Accept-Ranges': 'bytes', 'Content-Length': size },
    };
  const headers = { 'Content-Range': `bytes ${start}-${end}/${size}`, 'Content-Length': end - start + 1 };
  return { status: 206, start, end, headers };
}
