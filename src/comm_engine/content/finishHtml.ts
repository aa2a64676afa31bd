import { errorText } from '../../common/log/errorText';
import { parseJson } from '../../common/text/parseJson';
import { logData, logError } from '../environment/logger';
import { clientTypeToContentVariable } from './conversions';
import { isContentValid } from './isContentValid';
import { findMustacheVariables, renderContent } from './template';

/** The HTML that the host is asked to show, or an empty text when the message may not be shown. */
export function finishHtml(template: string, contentVariablesJson: string, clientType: number): string {
  try {
    const variables = {
      ...parseJson<object>(contentVariablesJson),
      commEngine_clientType: clientTypeToContentVariable(clientType),
    };
    logData('Template uses', findMustacheVariables(template), 'and gets', Object.keys(variables));
    const html = renderContent(template, variables);
    return isContentValid(html) ? html : '';
  } catch (error) {
    logError("Message content can't be rendered:", errorText(error));
    return '';
  }
}
