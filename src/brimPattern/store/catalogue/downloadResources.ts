import type { VqexResource } from '../vqex/parseVqex';
import type { GalleryLocalStore } from './GalleryLocalStore';

async function toBase64(bytes: Blob): Promise<string> {
  const reader = new FileReader();
  const read = new Promise(resolve => {
    reader.onloadend = resolve;
  });
  reader.readAsDataURL(bytes);
  await read;
  if (reader.error) throw reader.error;
  return (reader.result as string).split(',', 2)[1] ?? '';
}

/** Gives every resource its bytes: each is downloaded once on a device. Fails when one can't be had. */
export function downloadResources(
  resources: VqexResource[],
  localStore: GalleryLocalStore,
  authToken = '',
): Promise<VqexResource[]> {
  return Promise.all(
    resources.map(async resource => {
      const stored = await localStore.getAttachment(resource.hash);
      if (stored?.data) return { ...resource, data: stored.data, size: stored.size, filesize: stored.size };
      // A resource that is in the note itself is nobody else's to know of.
      const headers: HeadersInit = resource.url.startsWith('data:') ? {} : { auth: authToken };
      const response = await fetch(resource.url, { headers, mode: 'cors' });
      if (!response.ok) throw new Error(`resource not available: ${response.status}`);
      const bytes = await response.blob();
      const complete = { ...resource, data: await toBase64(bytes), size: bytes.size, filesize: bytes.size };
      await localStore.setAttachment(complete);
      return complete;
    }),
  );
}
