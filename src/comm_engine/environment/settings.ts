/** The page's one set of engine settings, and the engine's fixed times in milliseconds. */
import type { Config, DebugParams } from '../records/CommunicationEngineTypes';

/** A message is shown without a last check when the last sync answer is younger than this. */
export const MAX_LAST_SECOND_CHECK_SKIP_AGE = 30_000;
/** The longest that the host may take to confirm or decline a show. */
export const MAX_CLIENT_SHOULD_SHOW_TIME = 300_000;
/** How long a sync request waits for its answer. */
export const SYNC_TIMEOUT = 20_000;
export const RETRY_TIMER_INITIAL_DELAY = 60_000;
export const RETRY_TIMER_MAX_DELAY = 14_400_000;

const refreshInterval = 43_200_000;
const frequentRefreshInterval = 60_000;

export type LogTopic = 'api' | 'data' | 'state' | 'sync';

let serviceCooldown = 0;
let debugCooldown: number | undefined;
let frequentSyncs = false;
let alwaysProcessServerResponse = false;
const loggingTopics: Record<LogTopic, boolean> = { api: false, data: false, state: false, sync: false };

export function setConfig({ cooldownPeriodMillis }: Config): void {
  serviceCooldown = Number(cooldownPeriodMillis ?? 0);
}

/** Applies the switches that are given; the others stay as they are. */
export function setDebugParams(params: DebugParams): void {
  loggingTopics.api = params.apiLogging ?? loggingTopics.api;
  loggingTopics.data = params.dataLogging ?? loggingTopics.data;
  loggingTopics.state = params.stateLogging ?? loggingTopics.state;
  loggingTopics.sync = params.syncLogging ?? loggingTopics.sync;
  frequentSyncs = params.frequentSyncs ?? frequentSyncs;
  alwaysProcessServerResponse = params.alwaysProcessServerResponse ?? alwaysProcessServerResponse;
  if (params.cooldownPeriodMillis !== undefined) debugCooldown = Number(params.cooldownPeriodMillis);
}

/** The service's cooldown, whatever the developer switches say. */
export const getServiceCooldownMillis = (): number => serviceCooldown;
export const getCooldownPeriodMillis = (): number => debugCooldown ?? serviceCooldown;
export const getRefreshIntervalMillis = (): number =>
  frequentSyncs ? frequentRefreshInterval : refreshInterval;
export const isAlwaysProcessServerResponse = (): boolean => alwaysProcessServerResponse;
export const isLoggingTopicEnabled = (topic: LogTopic): boolean => loggingTopics[topic];
