import type { MediaPageSetup } from '../base/mediaRecords';

/** Where the recording is streamed from, once all of that is known. The audio service takes the token in the address. */
export function generateMediaUrl({ mediaData, serverUrl, auth }: MediaPageSetup): string | undefined {
  const { id, noteId, hash, filesize } = mediaData ?? {};
  if (!serverUrl || !auth || !id || !noteId || !hash || !filesize) return;
  const token = encodeURIComponent(btoa(auth));
  const recording = `resource_guid=${id}&note_guid=${noteId}&hash=${hash}-${filesize}`;
  return `${serverUrl}/third/ai-resource/ext/play-audio?${recording}&auth=${token}`;
}
