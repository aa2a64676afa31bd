/*
 * Fills in the bytes of a note's resources, from the device where it has them and otherwise from
 * the service. Downloads run side by side, each is checked against the hash in the note before it
 * is stored, and the result keeps the order of the list. A single failure makes the whole answer
 * null, while the other downloads run on and are stored for the next try.
 */
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { hashOf, type VqexResource } from '../vqex/parseVqex';
import type { GalleryTemplateStore } from './GalleryTemplateStore';

async function toBase64(bytes: Blob): Promise<string> {
  const reader = new FileReader();
  const read = new Promise(resolve => {
    // loadend comes after success and failure alike, so the error has to be looked at afterwards.
    reader.onloadend = resolve;
  });
  reader.readAsDataURL(bytes);
  await read;
  if (reader.error) throw reader.error;
  // From 'data:image/png;base64,aGVsbG8=' this takes 'aGVsbG8='.
  return (reader.result as string).split(',', 2)[1] ?? '';
}

/** Gives every resource its bytes: each is downloaded once on a device. Null when one can't be had. */
export async function downloadResources(
  resources: VqexResource[],
  { localStore, networkClient }: GalleryTemplateStore,
): Promise<VqexResource[] | null> {
  const download = async (resource: VqexResource): Promise<VqexResource> => {
    const stored = await localStore.getAttachment(resource.hash);
    // A record without data counts as absent and is downloaded.
    if (stored?.data) return { ...resource, data: stored.data, size: stored.size, filesize: stored.size };
    const bytes = await (await networkClient.get(resource.url)).blob();
    const hash = hashOf(new Uint8Array(await bytes.arrayBuffer()));
    // A login page sent with status 200 ends here instead of being stored as the picture.
    if (hash !== resource.hash.toLowerCase()) throw new Error('not the file that the note names');
    const complete = { ...resource, data: await toBase64(bytes), size: bytes.size, filesize: bytes.size };
    await localStore.setAttachment(complete);
    return complete;
  };
  try {
    return await Promise.all(resources.map(download));
  } catch (error) {
    getLogger('template.store').debug('[GET RESOURCES FAILED]: ', errorText(error));
    return null;
  }
}
