import { escapeMarkup } from '../../../src/common/text/escapeMarkup';
import type { GraphData } from '../../../src/knowledgegraph/base/graphTypes';
import type { GraphNotifications } from '../../../src/knowledgegraph/base/notify';
import type { fullGraphCommands, twoWayLinkCommands } from '../../../src/knowledgegraph/host/commands';
import { notesClient } from '../../app/notesClient';
import { hear, type Listeners } from '../pageMessages';
import type { HostContext, HostProgram } from '../program';
import { guidOfLink, linksOf, noteGraph, noteLink, textOf } from './noteGraph';

type FullGraph = ReturnType<typeof fullGraphCommands>;
type TwoWayLinks = ReturnType<typeof twoWayLinkCommands>;

const graphConfig = ({ settings: { locale, darkmode } }: HostContext) => ({ locale, darkmode });

/** The user tapped a note: the app shows which one, and opens it. */
async function showLinkInfo(
  { href }: GraphNotifications['showLinkInfo'],
  host: HostContext<FullGraph>,
): Promise<void> {
  const note = (await host.notes()).find(({ guid }) => guid === guidOfLink(href));
  if (!note) return;
  const text = textOf(note);
  const { result } = await host.ask('showConfirmAlert', {
    titleText: note.title || 'Untitled',
    bodyText: text.length > 160 ? `${text.slice(0, 160)}…` : text,
    confirmText: 'Open',
  });
  if (result === 'confirmed') host.openNote(note.guid);
  else host.VQ.execCommand('clearInstruction');
}

/** The user accepted a recommended link: it goes to the end of the note it starts from. */
async function showAddBiDiLink(
  info: GraphNotifications['showAddBiDiLink'],
  host: HostContext<FullGraph>,
): Promise<void> {
  const { sourceNodeGuid, destinationNodeGuid, sourceNodeTitle, destinationNodeTitle } = info;
  const { result } = await host.ask('showConfirmAlert', {
    titleText: `Link “${sourceNodeTitle}” to “${destinationNodeTitle}”?`,
    confirmText: 'Link',
  });
  if (result !== 'confirmed') return;
  // While the question stood there, another window may have changed the note, or moved it to its room.
  const note = (await host.notes()).find(({ guid }) => guid === sourceNodeGuid);
  if (!note || note.shared) return;
  const link = `<div><a href="${noteLink(destinationNodeGuid)}">${escapeMarkup(destinationNodeTitle ?? '')}</a></div>`;
  await notesClient.update(sourceNodeGuid, { vqml: note.vqml.replace(/(?=<\/vq-note>\s*$)/, () => link) });
  host.VQ.execCommand('updateKnowledgeGraphEdges', {
    edges: [{ sourceNodeGuid, destinationNodeGuid, edgeType: '0' }],
  });
}

const handlers: Listeners<GraphNotifications, FullGraph> = {
  showLinkInfo,
  showAddBiDiLink,
  openLink: ({ href }) => window.open(href, '_blank', 'noopener'),
};

function graphProgram<Operations>(
  program: Pick<HostProgram, 'id' | 'name' | 'showsNote'>,
  page: string,
  setup: (host: HostContext<Operations>) => unknown,
): HostProgram<Operations> {
  return {
    ...program,
    showsOthers: true,
    page: () => `knowledgegraph/${page}.html`,
    hostObjects: { corvantaClient: ['postNotification'] },
    onCall(_object, _method, [name, info], host) {
      if (name === 'ready') setup(host);
      // The page of two-way links knows the commands that answer what it tells.
      else hear(handlers, name, JSON.parse(info), host as HostContext as HostContext<FullGraph>);
    },
  };
}

/** All notes and the links between them. */
export const knowledgeGraph = graphProgram<FullGraph>(
  { id: 'graph', name: 'Knowledge graph', showsNote: false },
  'index',
  async host =>
    host.VQ.execCommand('setupKnowledgeGraph', {
      ...noteGraph(await host.notes()),
      graphType: 'knowledgeAtlas',
      graphConfig: graphConfig(host),
    } satisfies GraphData),
);

/** The links of the open note. */
export const noteLinks = graphProgram<TwoWayLinks>(
  { id: 'note-links', name: 'Linked notes', showsNote: true },
  'simple',
  async host =>
    host.VQ.execCommand('setupBiDirectionalLink', {
      ...linksOf(host.note?.guid ?? '', noteGraph(await host.notes())),
      graphConfig: graphConfig(host),
    } satisfies GraphData),
);
