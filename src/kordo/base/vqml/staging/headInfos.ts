/*
 * Pads the JSON list that a table keeps in its style until it has as many records as the first row
 * has cells, then writes it back into the `style` attribute. A table whose list can't be read is
 * logged and left as it was.
 */
import { getLogger } from '../../../../common/log/loggers';
import type { HeadInfo } from '../../tables/headInfos';
import { getStyleProperty, setStyleProperty } from '../styles';

const log = getLogger('generateNoteDoc');

/** A smart table has one head record a column; older notes may lack some. */
export function completeHeadInfos(container: Element): void {
  for (const table of container.querySelectorAll('table[style*="-vq-headInfos"]')) {
    // The single-dash spelling is no custom property; the changed one reaches the element only
    // together with added records.
    const style = table.getAttribute('style')!.replace(/(^|;)\s*-vq-/g, '$1--vq-');
    const stored = getStyleProperty(style, '--vq-headInfos');
    if (!stored) continue;
    try {
      const infos: HeadInfo[] = JSON.parse(stored);
      const columns = table.querySelector('tr')!.children.length;
      if (infos.length >= columns) continue;
      // Two records and four cells give 列3 and 列4, with the first record's height.
      while (infos.length < columns)
        infos.push({
          style: {},
          text: `列${infos.length + 1}`,
          cellStyle: { height: infos[0].cellStyle.height },
          countType: 'count',
        });
      table.setAttribute('style', setStyleProperty(style, '--vq-headInfos', JSON.stringify(infos)));
    } catch (error) {
      // The parser's message quotes the table's own text.
      log.error('处理列头信息失败', (error as Error).name);
    }
  }
}
