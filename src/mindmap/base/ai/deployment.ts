/** Addresses that differ between installations stand in the page's head; one that is empty is not in use. */
export function deployment(name: 'ai-switch' | 'service-host' | 'web-site' | 'ai-tips'): string {
  return document.querySelector<HTMLMetaElement>(`meta[name="${name}"]`)?.content ?? '';
}
