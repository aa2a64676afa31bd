type Address = string | null | undefined;

/** Browsers skip control characters and blanks in front of and inside a scheme. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: see above
const skipped = /[\u0000-\u0020\u007f-\u00a0]/g;

const running = /^(?:javascript:|vbscript:|data:(?!(?:image|audio|video)\/(?![^;,]*xml)))/i;

/**
 * A browser would run it instead of opening it: a script, or a `data:` document. Such an address is never
 * shown as a link, saved as one, exported or handed to the host. Any other scheme is a link like any other.
 */
export function addressRuns(address: Address): boolean {
  return running.test(String(address ?? '').replace(skipped, ''));
}

/** As the source of a picture or a player, a drawing in a `data:` address runs nothing either. */
export function sourceRuns(address: Address): boolean {
  return !/^\s*data:image\//i.test(address ?? '') && addressRuns(address);
}

/** A whole address taken apart; nothing for a relative or a broken one. */
export function parseAddress(address: Address): URL | undefined {
  try {
    return new URL(address ?? '');
  } catch {
    return undefined;
  }
}

function webAddress(address: Address): URL | undefined {
  // Without its slashes, "https:page.html" is relative to a page of the same scheme.
  return /^\s*https?:\/\//i.test(address ?? '') ? parseAddress(address) : undefined;
}

/** A whole `http(s)` address: the only kind that is fetched for a card. */
export function mayFetch(address: Address): boolean {
  return webAddress(address) !== undefined;
}

/** A framed page of our own origin could reach into this one. */
export function mayFrame(address: Address): boolean {
  const url = webAddress(address);
  return url !== undefined && url.origin !== location.origin;
}

/**
 * Where the user's service answers, without a slash at the end, from a `serviceHost` with or without a
 * scheme. Nothing if the host app named none: then no request goes out.
 */
export function serviceOrigin(serviceHost: Address): string | undefined {
  const host = String(serviceHost ?? '').trim();
  if (host.includes('://')) return webAddress(host)?.origin;
  // A service on the device itself has no certificate.
  const scheme = /^(?:localhost|127\.0\.0\.1)(?::\d+)?\/?$/.test(host) ? 'http' : 'https';
  return /^[^/\\]/.test(host) ? parseAddress(`${scheme}://${host}`)?.origin : undefined;
}

/** The service itself or one of its subdomains: nobody else gets the user's token. */
export function isOwnService(address: Address, serviceHost: Address): boolean {
  const url = webAddress(address);
  const service = parseAddress(serviceOrigin(serviceHost));
  if (!url || !service || url.protocol !== service.protocol) return false;
  return url.host === service.host || url.host.endsWith(`.${service.host}`);
}
