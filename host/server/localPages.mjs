/** Pages of this machine, for the clipper: what a browser would get there, without its cookies. */
const local = /^(?:localhost|127\.0\.0\.1|\[::1\])$/;
const mostRedirects = 5;
const largestFile = 64 * 1024 * 1024;

/** Only web addresses of this machine, and never the notes themselves. */
function checked(address, ownHost, page) {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !/^https?:$/.test(url.protocol) || !local.test(url.hostname)) return;
  const own = new URL(`http://${ownHost}`);
  if (url.port === own.port) return;
  // A page may have what belongs to it, not what else runs here.
  return page === null || new URL(page).origin === url.origin ? url : undefined;
}

async function read(response) {
  const chunks = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    size += chunk.length;
    if (size > largestFile) return;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString('base64');
}

/**
 * `GET /api/local?address=…`: the file at an address of this machine as { address, type, data }, with
 * the data in base64; null for any other address. With `page`, only a file of that page's own site.
 */
async function getLocal(_rest, _body, request, parameters) {
  const page = parameters.get('page');
  let url = checked(parameters.get('address'), request.headers.host, page);
  for (let i = 0; url && i < mostRedirects; i++) {
    const response = await fetch(url, { redirect: 'manual' }).catch(() => undefined);
    if (!response) return null;
    const next = response.headers.get('location');
    if (response.status >= 300 && response.status < 400 && next) {
      url = checked(new URL(next, url).href, request.headers.host, page);
      continue;
    }
    const data = response.ok ? await read(response) : undefined;
    return data === undefined
      ? null
      : { address: url.href, type: response.headers.get('content-type') ?? '', data };
  }
  return null;
}

export const localPages = { 'GET local': getLocal };
