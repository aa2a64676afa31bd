export interface LinkUrl {
  /** The whole address, with "http://" in front when it came without a scheme. */
  full: string;
  protocol: string;
  path: string;
}

/** With "http://" in front, a browser would open the web site behind the "@". */
const emailPattern = /^[^\s@:/?#]+@[^\s@:/?#]+\.\p{L}{2,}$/u;

export function parseLinkUrl(text: string | null | undefined): LinkUrl | undefined {
  const match = /^([a-z]+:(?:\/\/)?)?([\s\S]+)$/i.exec(text ?? '');
  if (!match) return;
  const [full, given, path] = match;
  if (given) return { full, protocol: given, path };
  const protocol = emailPattern.test(path) ? 'mailto:' : 'http://';
  return { full: protocol + path, protocol, path };
}

/** Links to notes of the service, or of its team edition. */
export function isInternalLink(href: string | null | undefined): boolean {
  return /^(?:corvanta|sabrotel):\/\//.test(href ?? '');
}
