import { flushSync } from 'react-dom';
import { parseJson } from '../../common/text/parseJson';
import { type GraphData, type GraphEdge, GraphSubType } from '../base/graphTypes';
import { log } from '../base/log';
import { notify } from '../base/notify';
import type { GraphStore } from '../store/globalStore';
import { fullGraphSlice, type PageSlice, type TitlesMap, twoWayLinkSlice } from '../store/pageSlice';

/** What the host calls the page by. */
export interface GraphCommandObject<Name extends string = string> {
  configs: Record<string, unknown>;
  notify: typeof notify;
  /** The payload comes as it is, or as its JSON text. */
  execCommand(name: Name, arg?: unknown): void;
}

type Command = (payload: never) => void;

function sharedCommands(store: GraphStore, slice: PageSlice) {
  const updateData = (data: GraphData) => store.dispatch(slice.update('UPDATE_GRAPHDATA', data));
  return {
    updateData,
    setup(data: GraphData, subType?: GraphSubType) {
      const config = data.graphConfig;
      if (config) {
        store.dispatch(slice.update('UPDATE_LOCALE', config.locale.includes('zh') ? 'zh_CN' : 'en'));
        store.dispatch(slice.update('UPDATE_DARKMODE', Boolean(config.darkmode)));
      }
      if (subType !== undefined) store.dispatch(slice.update('UPDATE_GRAPH_TYPE_FOR_MOBILE', subType));
      updateData(data);
      store.dispatch(slice.setupDone());
    },
    changeMode: ({ darkmode }: { darkmode: boolean }) =>
      store.dispatch(slice.update('UPDATE_DARKMODE', Boolean(darkmode))),
    clearInstruction: () => store.dispatch(slice.update('UPDATE_CLEAR_INSTRUCTION', Math.random())),
  };
}

function commandObject<Name extends string>(commands: Record<Name, Command>): GraphCommandObject<Name> {
  const byName = new Map<string, Command>(Object.entries(commands));
  return {
    configs: {},
    notify,
    execCommand(name, arg) {
      log.info(`command ${name}`);
      const command = byName.get(name);
      // A command that takes nothing doesn't care what a host sends along, an empty text included.
      const isRead = command?.length !== 0;
      const payload = isRead && typeof arg === 'string' ? parseJson(arg) : arg;
      // The views follow within the call: the host has its notifications, and no command hides the one before.
      flushSync(() => command?.(payload as never));
    },
  };
}

export function fullGraphCommands(store: GraphStore) {
  const slice = fullGraphSlice;
  const { setup, updateData, changeMode, clearInstruction } = sharedCommands(store, slice);
  return commandObject({
    setupKnowledgeGraph(data: GraphData) {
      const subType = data.graphType === 'bidi' ? GraphSubType.Bidi : GraphSubType.KnowledgeAtlas;
      setup(data, data.graphType == null ? undefined : subType);
    },
    updateKnowledgeGraph: updateData,
    // These two are orders: a copy makes a new one also of a record that the host has sent before.
    updateKnowledgeGraphEdges: ({ edges }: { edges: GraphEdge[] }) =>
      store.dispatch(slice.update('UPDATE_GRAPH_EDGE', edges && [...edges])),
    setNodeTitles: (titles: TitlesMap) => store.dispatch(slice.update('UPDATE_TITLES_MAP', { ...titles })),
    changeMode,
    clearInstruction,
  });
}

export function twoWayLinkCommands(store: GraphStore) {
  const { setup, updateData, changeMode, clearInstruction } = sharedCommands(store, twoWayLinkSlice);
  return commandObject({
    setupBiDirectionalLink: (data: GraphData) => setup(data),
    updateBiDirectionalLink: updateData,
    changeMode,
    clearInstruction,
  });
}
