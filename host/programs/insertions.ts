import { askText } from './dialogs';
import type { EditorHost } from './editorHost';
import { readAnswer } from './pageMessages';
import type { HostContext, NoteResource } from './program';

/** All resources lie with the server, so each is at hand. */
export const loaded = (resources: NoteResource[]) =>
  resources.map(resource => ({
    ...resource,
    src: resource.url,
    state: 'loaded',
    uploadstate: 'uploaded',
    metaexist: true,
  }));

export const byHash = (resources: NoteResource[]) =>
  Object.fromEntries(resources.map(resource => [resource.hash, resource]));

/** The files that the markup of a note, or of a copy, names. */
function namedFiles(markup: string): NoteResource[] {
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  return [...body.querySelectorAll('[hash], [data-hash]')].map(element => {
    const [hash, mime, filename] = ['hash', 'type', 'filename'].map(
      name => element.getAttribute(`data-${name}`) ?? element.getAttribute(name) ?? '',
    );
    const url = `/resources/${encodeURIComponent(hash)}?type=${encodeURIComponent(mime)}`;
    return { hash, mime, filename, filesize: 0, url };
  });
}

/** They outlive the note that they came with, but their names don't. */
export async function resourcesOf(vqml: string, host: HostContext) {
  const known = Object.assign({}, ...(await host.notes()).map(note => note.resources));
  return byHash(namedFiles(vqml).map(file => known[file.hash] ?? file));
}

/** A copy may come out of another note, whose files this one knows nothing of. */
export function paste(host: EditorHost, values: { type: string; value: string }[]): void {
  const copied = values.find(({ type, value }) => type === 'text/html' && /-vq-clipboard/.test(value));
  const files = namedFiles(copied?.value ?? '').filter(({ hash }) => !host.note?.resources?.[hash]);
  host.VQ.execCommand('paste', { values, resources: loaded(files) });
  if (files.length) void addMissingResources(host);
}

/** What a template, or a copy out of another note, has brought along without its record. */
export async function addMissingResources(host: EditorHost, asked?: string): Promise<void> {
  const { guid } = host.note ?? {};
  // Looking at a note doesn't store it anew.
  const answer = host.VQ.queryCommandValue('content', { resetChangesState: false });
  const named = Object.values(await resourcesOf(readAnswer<{ value?: string }>(answer).value ?? '', host));
  const files = named.filter(({ hash }) => hash === asked || !host.note?.resources?.[hash]);
  if (!files.length || host.note?.guid !== guid) return;
  void host.saveNote({ resources: { ...host.note?.resources, ...byHash(files) } });
  host.VQ.execCommand(
    'resources',
    loaded(files).map(record => ({ ...record, action: 'update' })),
  );
}

/** A file may be too large, or the server gone for a moment: the others are added all the same. */
export async function addFiles(host: HostContext, chosen: File[]): Promise<NoteResource[]> {
  const answers = await Promise.allSettled(chosen.map(file => host.addResource(file)));
  const failed = chosen.filter((_, i) => answers[i].status === 'rejected').map(({ name }) => name);
  if (failed.length) {
    const titleText = 'Some files could not be added';
    const request = { titleText, bodyText: failed.join(', '), cancelText: 'Close' };
    host.stayFor(host.ask('showConfirmAlert', request));
  }
  return answers.flatMap(answer => (answer.status === 'fulfilled' ? [answer.value] : []));
}

export async function insertFiles(host: EditorHost, chosen: File[]): Promise<void> {
  const files = await addFiles(host, chosen);
  if (!files.length) return;
  const added = Object.fromEntries(files.map(file => [file.hash, file]));
  void host.saveNote({ resources: { ...host.note?.resources, ...added } });
  // What is inserted counts as still being uploaded.
  for (const action of ['insert', 'update'])
    host.VQ.execCommand(
      'resources',
      loaded(files).map(file => ({ ...file, action })),
    );
}

/** What has markup, too, is dragged within a page or out of one. */
export function insertDropped(
  host: EditorHost,
  { target, dataTransfer }: DragEvent,
  goThere?: () => void,
): void {
  const isInNote = (target as Element).closest?.('vq-note');
  if (!isInNote || !dataTransfer?.files.length || dataTransfer.types.includes('text/html')) return;
  goThere?.();
  host.stayFor(insertFiles(host, [...dataTransfer.files]));
}

export function pickFile(host: EditorHost, accept = ''): void {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple: true });
  input.onchange = () => host.stayFor(insertFiles(host, [...(input.files ?? [])]));
  input.click();
}

export async function editLink(host: EditorHost, address?: string): Promise<void> {
  const title = address ? 'Edit the link' : 'Add a link';
  const url = await askText(host.ask, title, 'Address', address ?? 'https://');
  if (url) host.VQ.execCommand('createlink', { url });
}

/** On a phone the app asks the AI itself, and hands the page the answer. */
export async function askAI(host: EditorHost): Promise<void> {
  const input = await askText(host.ask, 'Write with AI', 'What shall the assistant write?');
  if (!input) return;
  const context = readAnswer<object>(host.VQ.queryCommandValue('aiRequestParams'));
  const bytes = new TextEncoder().encode(JSON.stringify({ ...context, input }));
  const request = { scenario_name: 'free-prompt', description: btoa(String.fromCharCode(...bytes)) };
  const answer = await fetch('/third/ai-gateway/text-completion-stream-v2', {
    method: 'POST',
    body: JSON.stringify(request),
  });
  const events = [...(await answer.text()).matchAll(/^event: CONTENT\ndata: (.*)$/gm)];
  const safeMessageText = events.map(([, data]) => JSON.parse(data).data.text).join('');
  host.VQ.execCommand('aiInsertResult', { content: { blockList: [{ safeMessageText }] } });
}
