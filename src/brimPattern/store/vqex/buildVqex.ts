import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { vqmlDoctype } from '../../../common/text/vqmlDoctype';
import type { VqexMetaData, VqexResource } from './parseVqex';

const exportDoctype = vqmlDoctype
  .replace('vq-note', 'vq-export')
  .replace('vqml2.dtd', 'corvanta-export3.dtd');

const element = (name: string, content: string, attributes = '') =>
  `<${name}${attributes}>${content}</${name}>`;

function text(value: string | undefined): string {
  if (value === undefined) throw new Error('text missing');
  return escapeMarkup(value).replaceAll('&quot;', '"').replaceAll('&#39;', "'");
}

/** The markup as it is; hosts look for its document type line. A "]]>" in it spans two sections. */
function toSection(vqml: string): string {
  const body = /<!DOCTYPE\s+vq-note/i.test(vqml) ? vqml : vqml.replace(/(?=<vq-note[\s>/])/, vqmlDoctype);
  return `<![CDATA[${body.replaceAll(']]>', ']]]]><![CDATA[>')}]]>`;
}

/** Writes a note as an export file that holds its resources; an empty text when it can't be written. */
export function buildVqex(
  title: string,
  vqml: string,
  resources: readonly VqexResource[],
  metaData: VqexMetaData,
): string {
  const body = toSection(vqml);
  try {
    const parts = resources.map(({ data, mime, filename = '' }) =>
      element(
        'resource',
        element('data', text(data), ' encoding="base64"') +
          element('mime', text(mime)) +
          element('resource-attributes', element('file-name', text(filename))),
      ),
    );
    const note =
      element('title', text(title)) +
      element('content', body) +
      element('note-attributes', element('source', text(metaData.sourceText))) +
      parts.join('');
    return `<?xml version="1.0"?>\n${exportDoctype}${element('vq-export', element('note', note))}`;
  } catch (error) {
    getLogger('ParseVqex').error(errorText(error));
    return '';
  }
}
