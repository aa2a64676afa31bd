/** The two services of the bridge. No operation of either returns anything. */
import { operation } from '../bridge/service';
import { i32, list, string } from '../bridge/wireTypes';
import {
  AnalyticsEvent,
  InitializeRequest,
  MessageRequest,
  MessageResponse,
  ShowRequest,
} from './CommunicationEngineTypes';

/** The host's, called by the page. */
export const MainAppV2 = {
  dismissMessage: operation(i32),
  /** The host keeps the text's bytes and hands them back as `savedState`. */
  saveState: operation(string),
  show: operation(ShowRequest),
  fetchHtml: operation(string),
  sendAnalyticsEvent: operation(AnalyticsEvent),
  syncMessages: operation(MessageRequest),
  placementsAvailable: operation(list(i32)),
  log: operation(string),
};

/** The page's, called by the host. */
export const SharedAPIV2 = {
  initialize: operation(InitializeRequest),
  processServerResponse: operation(MessageResponse),
  /** The template's URI and its HTML. */
  htmlFetched: operation(string, string),
  placementIsVisible: operation(i32),
  placementWillNotBeVisible: operation(i32),
  placementWasDismissed: operation(i32),
  requestPlacement: operation(i32),
  /** The placement and the payload of the link that the user followed. */
  userAction: operation(i32, string),
};
