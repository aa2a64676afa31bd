import { getLogger } from '../../common/log/loggers';

/** The graph's logger; each page publishes it as the global `log`. Note titles never go into it. */
export const log = getLogger('graph');
log.setDefaultLevel('warn');
