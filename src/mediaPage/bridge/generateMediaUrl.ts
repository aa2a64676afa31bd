import type { MediaPageSetup } from '../base/mediaRecords';

/** Where the recording is streamed from. The audio service takes the token in the address. */
export function generateMediaUrl({ mediaData, serverUrl, auth = '' }: MediaPageSetup): string {
  const { id, noteId, hash, filesize } = mediaData ?? {};
  const token = encodeURIComponent(btoa(auth));
  const recording = `resource_guid=${id}&note_guid=${noteId}&hash=${hash}-${filesize}`;
  return `${serverUrl}/third/ai-resource/ext/play-audio?${recording}&auth=${token}`;
}
