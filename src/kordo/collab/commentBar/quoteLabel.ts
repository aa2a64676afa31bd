import { kordoL10n } from '../../base/l10n/localizer';
import { decodeBase64Text } from '../../base/text/base64';
import { unknownBlockQuote } from '../comments/commentSelection';

/** Blocks whose stored quote is a fixed word. */
const blockNames: Record<string, string> = {
  li: 'Comment on list item',
  table: 'Comment on table',
  smarttable: 'Comment on smart table',
};

function storedText(type: string, quote: string): string {
  if (quote === unknownBlockQuote) return '';
  try {
    if (type === 'mathblock') return decodeBase64Text(quote);
  } catch {
    return quote;
  }
  // Files say their hash before their name; pictures of the web have neither.
  return quote.replace(/^\w*\|(?:(?:null|undefined)$)?/, '');
}

/** What a thread is about, in a line and in the user's language. */
export function quoteLabel(type: string, quote: string): string {
  if (type === 'text') return quote;
  if (Object.hasOwn(blockNames, type)) return kordoL10n.t(blockNames[type]);
  return storedText(type, quote) || kordoL10n.t('Comment on block');
}
