import type { Note, NoteResource } from '../programs/program';

async function ask<T>(method: string, address: string, body?: BodyInit): Promise<T> {
  const answer = await fetch(`/api/${address}`, { method, body });
  if (!answer.ok) throw new Error(`${method} ${address}: ${answer.status}`);
  return answer.json();
}

/** The notes folder, through the host's server. */
export const notesClient = {
  list: () => ask<Note[]>('GET', 'notes'),
  create: (note: Partial<Note>) => ask<Note>('POST', 'notes', JSON.stringify(note)),
  update: (guid: string, change: Partial<Note>) => ask<Note>('PUT', `notes/${guid}`, JSON.stringify(change)),
  remove: (guid: string) => ask<true>('DELETE', `notes/${guid}`),
  async addResource(file: File): Promise<NoteResource> {
    const { hash } = await ask<{ hash: string }>('POST', 'resources', file);
    const url = `/resources/${hash}?type=${encodeURIComponent(file.type)}`;
    return { hash, filename: file.name, mime: file.type, filesize: file.size, url };
  },
};
