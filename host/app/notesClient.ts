import type { Note, NoteResource } from '../programs/program';

/** A change, with the version that it was made from and its number among the writes of its window. */
export interface Write extends Partial<Note> {
  from: Pick<Note, 'updated' | 'shared'> & { writer: string; count: number };
}

/** Its message says why, as far as the server has told. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    reason: string,
  ) {
    super(reason || `the server answers ${status}`);
  }
}

async function ask<T>(method: string, address: string, body?: BodyInit, options?: RequestInit): Promise<T> {
  const answer = await fetch(`/api/${address}`, { ...options, method, body });
  if (!answer.ok) throw new Refusal(answer.status, await answer.text());
  return answer.json();
}

/** The notes folder, through the host's server. */
export const notesClient = {
  list: () => ask<Note[]>('GET', 'notes'),
  read: (guid: string) => ask<Note & { writes?: { writer?: string }[] }>('GET', `notes/${guid}`),
  create: (note: Partial<Note>) => ask<Note>('POST', 'notes', JSON.stringify(note)),
  write: (guid: string, write: Write, options?: RequestInit) =>
    ask<Note>('PUT', `notes/${guid}`, JSON.stringify(write), options),
  /** For a note that was read a moment ago. */
  update: (guid: string, change: Partial<Note>) => ask<Note>('PUT', `notes/${guid}`, JSON.stringify(change)),
  remove: (guid: string) => ask<true>('DELETE', `notes/${guid}`),
  async addResource(file: File): Promise<NoteResource> {
    const { hash } = await ask<{ hash: string }>('POST', 'resources', file);
    const url = `/resources/${hash}?type=${encodeURIComponent(file.type)}`;
    return { hash, filename: file.name, mime: file.type, filesize: file.size, url };
  },
};
