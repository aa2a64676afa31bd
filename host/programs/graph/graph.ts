import { escapeMarkup } from '../../../src/common/text/escapeMarkup';
import { notesClient } from '../../app/notesClient';
import type { HostContext, HostProgram } from '../program';
import { guidOfLink, linksOf, noteGraph, noteLink, textOf } from './noteGraph';

const graphConfig = ({ settings: { locale, darkmode } }: HostContext) => ({ locale, darkmode });

/** The user tapped a note: the app shows which one, and opens it. */
async function showLinkInfo({ href }: { href: string }, host: HostContext): Promise<void> {
  const note = (await host.notes()).find(({ guid }) => guid === guidOfLink(href));
  if (!note) return;
  const text = textOf(note);
  const { result } = await host.ask('showConfirmAlert', {
    titleText: note.title || 'Untitled',
    bodyText: text.length > 160 ? `${text.slice(0, 160)}…` : text,
    confirmText: 'Open',
  });
  if (result === 'confirmed') host.openNote(note.guid);
  else host.call('execCommand', 'clearInstruction');
}

/** The user accepted a recommended link: it goes to the end of the note it starts from. */
async function showAddBiDiLink(info: Record<string, string>, host: HostContext): Promise<void> {
  const { sourceNodeGuid, destinationNodeGuid, sourceNodeTitle, destinationNodeTitle } = info;
  const note = (await host.notes()).find(({ guid }) => guid === sourceNodeGuid);
  if (!note) return;
  const { result } = await host.ask('showConfirmAlert', {
    titleText: `Link “${sourceNodeTitle}” to “${destinationNodeTitle}”?`,
    confirmText: 'Link',
  });
  if (result !== 'confirmed') return;
  const link = `<div><a href="${noteLink(destinationNodeGuid)}">${escapeMarkup(destinationNodeTitle)}</a></div>`;
  await notesClient.update(sourceNodeGuid, { vqml: note.vqml.replace(/(?=<\/vq-note>\s*$)/, () => link) });
  host.call('execCommand', 'updateKnowledgeGraphEdges', {
    edges: [{ sourceNodeGuid, destinationNodeGuid, edgeType: '0' }],
  });
}

const handlers: Record<string, (info: any, host: HostContext) => unknown> = {
  showLinkInfo,
  showAddBiDiLink,
  openLink: ({ href }) => window.open(href, '_blank', 'noopener'),
};

function graphProgram(
  program: Pick<HostProgram, 'id' | 'name' | 'showsNote'>,
  page: string,
  setup: (host: HostContext) => unknown,
): HostProgram {
  return {
    ...program,
    page: () => `knowledgegraph/${page}.html`,
    hostObjects: { corvantaClient: ['postNotification'] },
    onCall(_object, _method, [name, info], host) {
      if (name === 'ready') setup(host);
      else if (Object.hasOwn(handlers, name)) handlers[name](JSON.parse(info), host);
    },
  };
}

/** All notes and the links between them. */
export const knowledgeGraph = graphProgram(
  { id: 'graph', name: 'Knowledge graph', showsNote: false },
  'index',
  async host =>
    host.call('execCommand', 'setupKnowledgeGraph', {
      ...noteGraph(await host.notes()),
      graphType: 'knowledgeAtlas',
      graphConfig: graphConfig(host),
    }),
);

/** The links of the open note. */
export const noteLinks = graphProgram(
  { id: 'note-links', name: 'Linked notes', showsNote: true },
  'simple',
  async host =>
    host.call('execCommand', 'setupBiDirectionalLink', {
      ...linksOf(host.note?.guid ?? '', noteGraph(await host.notes())),
      graphConfig: graphConfig(host),
    }),
);
