import { pageSlice } from '../pageSlice';

/** The graph of the notes around the open one, as the host hands it over. */
export interface LinkGraph {
  type?: string;
  currentNodeGuid?: string;
  nodes?: unknown[];
  edges?: unknown[];
}

export interface LinkPanelState extends LinkGraph {
  visible: boolean;
}

const initial: LinkPanelState = { visible: false, type: 'setup', currentNodeGuid: '', nodes: [], edges: [] };

/** The panel that shows how notes are linked. */
export const biDirectionalLink = pageSlice<LinkPanelState>(() => initial, {
  SHOW_BIDIRECTIONALLINK_PAGE: (_, graph: LinkGraph) => ({ visible: true, ...graph }),
  LOAD_BIDIRECTIONALLINK_PAGE: ({ visible }, graph: LinkGraph) => ({ visible, ...graph }),
  HIDE_BIDIRECTIONALLINK_PAGE: () => ({ visible: false }),
  TOGGLE_BIDIRECTIONALLINK_PAGE: ({ visible }) => ({ visible: !visible }),
});
