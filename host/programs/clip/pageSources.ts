import type { PageSource } from './clipFrame';

interface LocalFile {
  address: string;
  type: string;
  data: string;
}

async function fetchLocal(
  address: string,
  page?: string,
): Promise<{ address: string; file: Blob } | undefined> {
  const query = new URLSearchParams(page ? { address, page } : { address });
  const answer = await fetch(`/api/local?${query}`);
  if (!answer.ok) return;
  const { address: found, type, data }: LocalFile = await answer.json();
  const bytes = Uint8Array.from(atob(data), character => character.charCodeAt(0));
  return { address: found, file: new Blob([bytes], { type }) };
}

/**
 * Text that reads as UTF-8 is UTF-8, whatever a saved page still says of the one it was; else the page's
 * own word counts.
 */
async function textOf(file: Blob): Promise<string> {
  const bytes = await file.arrayBuffer();
  const start = new TextDecoder('latin1').decode(bytes.slice(0, 2048));
  const named =
    /charset=["']?([\w-]+)/i.exec(file.type)?.[1] ?? /<meta[^>]+charset=["']?([\w-]+)/i.exec(start)?.[1];
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {}
  try {
    return new TextDecoder(named).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}

/** A page at an address of this machine. */
export async function localPage(address: string): Promise<PageSource> {
  const found = await fetchLocal(/^\w+:\/\//.test(address) ? address : `http://${address}`);
  if (!found) throw new Error('There is no page of this machine at that address');
  return {
    html: await textOf(found.file),
    address: found.address,
    read: async href => (await fetchLocal(href, found.address))?.file,
  };
}

const lastPart = (path: string): string => {
  const name = path.split(/[?#]/, 1)[0].split('/').pop() ?? '';
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
};

/** A saved page, with the files that were chosen along with it. */
export async function savedPage(files: readonly File[]): Promise<PageSource> {
  const page = files.find(({ name }) => /\.x?html?$/i.test(name));
  if (!page) throw new Error('Choose a saved page, a file that ends in .html');
  const others = new Map(files.map(file => [file.name, file]));
  others.delete(page.name);
  return {
    html: await textOf(page),
    address: '',
    read: async href => others.get(lastPart(href)),
  };
}
