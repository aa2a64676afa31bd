import { askText } from './dialogs';
import type { EditorHost } from './editorHost';
import { readAnswer } from './pageMessages';
import type { NoteResource } from './program';

/** All resources lie with the server, so each is at hand. */
export const loaded = (resources: NoteResource[]) =>
  resources.map(resource => ({
    ...resource,
    src: resource.url,
    state: 'loaded',
    uploadstate: 'uploaded',
    metaexist: true,
  }));

export async function insertFiles(host: EditorHost, chosen: File[]): Promise<void> {
  const files = await Promise.all(chosen.map(file => host.addResource(file)));
  const added = Object.fromEntries(files.map(file => [file.hash, file]));
  void host.saveNote({ resources: { ...host.note?.resources, ...added } });
  // What is inserted counts as still being uploaded.
  for (const action of ['insert', 'update'])
    host.VQ.execCommand(
      'resources',
      loaded(files).map(file => ({ ...file, action })),
    );
}

export function pickFile(host: EditorHost, accept = ''): void {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple: true });
  input.onchange = () => insertFiles(host, [...(input.files ?? [])]);
  input.click();
}

export async function editLink(host: EditorHost): Promise<void> {
  const url = await askText(host.ask, 'Add a link', 'Address', 'https://');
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
