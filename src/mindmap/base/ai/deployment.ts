type Setting =
  'config-host' | 'config-host-staging' | 'service-host' | 'web-site' | 'web-site-staging' | 'ai-tips';

/** Addresses that differ between installations stand in the page's head; one that is empty is not in use. */
export function deployment(name: Setting): string {
  return document.querySelector<HTMLMetaElement>(`meta[name="${name}"]`)?.content ?? '';
}

export const isStaging = (address: string): boolean => address.includes('stage');
