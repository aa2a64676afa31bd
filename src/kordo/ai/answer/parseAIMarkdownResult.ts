import { getLogger } from '../../../common/log/loggers';
import { localStore } from '../../../common/storage/localStore';
import { isDevEnvironment } from '../../base/config/buildFlags';
import { randomBase64UrlId } from '../../base/document/ids';
import { answerParser } from './answerParser';
import type { AIRequestInfo, AIResultBlock } from './answerTypes';
import { readTokens } from './readTokens';
import { withoutWrap } from './withoutWrap';

/** A developer may look at what became of an answer. */
const isLogged = () => isDevEnvironment && localStore.getItem('AIParseMarkDownResult_log') === 'true';

/** The blocks that an answer's markdown describes. */
export function parseAIMarkdownResult(text = '', info?: AIRequestInfo): AIResultBlock[] {
  const blocks = readTokens(answerParser().parse(withoutWrap(text), {}), { info, newId: randomBase64UrlId });
  if (isLogged()) getLogger('ai').info('answer', blocks);
  return blocks;
}
