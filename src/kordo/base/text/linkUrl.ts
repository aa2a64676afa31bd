export interface LinkUrl {
  /** The whole address, with "http://" in front when it came without a scheme. */
  full: string;
  protocol: string;
  path: string;
}

export function parseLinkUrl(text: string | null | undefined): LinkUrl | undefined {
  const match = /^([a-z]+:(?:\/\/)?)?([\s\S]+)$/i.exec(text ?? '');
  if (!match) return;
  const [full, protocol, path] = match;
  return protocol ? { full, protocol, path } : { full: `http://${path}`, protocol: 'http://', path };
}

/** Links to notes of the service, or of its team edition. */
export function isInternalLink(href: string | null | undefined): boolean {
  return /^(?:corvanta|sabrotel):\/\//.test(href ?? '');
}
