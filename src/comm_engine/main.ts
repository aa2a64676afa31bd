import * as ThriftBridgeBuilder from './bridge/ThriftBridgeBuilder';
import { SharedAPI } from './engine/SharedAPI';
import { MainAppV2, SharedAPIV2 } from './records/CommunicationEngineClient';

declare global {
  interface Window {
    /** The host's way in: takes the base64 text of one message. */
    commsEngineReceive: (message: string) => void;
  }
}

// The host's own object may be a global of the bridge's name, so the way in has another one.
const bridge = ThriftBridgeBuilder.build('commsEngine', MainAppV2, SharedAPIV2);
window.commsEngineReceive = bridge.makeServer(new SharedAPI(bridge.client).handler());
