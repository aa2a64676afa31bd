import { kordoL10n } from '../../base/l10n/localizer';
import { decodeBase64Text } from '../../base/text/base64';
import { unknownBlockQuote } from '../comments/commentSelection';

/** Blocks whose stored quote is a fixed word. */
const blockNames: Record<string, string> = {
  li: 'Comment on list item',
  table: 'Comment on table',
  smarttable: 'Comment on smart table',
};

/** Their stored quotes say the hash before the name. Pictures of the web have neither. */
const resources = ['img', 'image', 'audio', 'video', 'file'];

function storedText(type: string, quote: string): string {
  if (quote === unknownBlockQuote) return '';
  try {
    if (type === 'mathblock') return decodeBase64Text(quote);
  } catch {
    return quote;
  }
  return resources.includes(type) ? quote.replace(/^\w*\|(?:(?:null|undefined)$)?/, '') : quote;
}

/** What a thread is about, in a line and in the user's language. */
export function quoteLabel(type: string, quote: string): string {
  if (type === 'text') return quote;
  if (Object.hasOwn(blockNames, type)) return kordoL10n.t(blockNames[type]);
  return storedText(type, quote) || kordoL10n.t('Comment on block');
}
