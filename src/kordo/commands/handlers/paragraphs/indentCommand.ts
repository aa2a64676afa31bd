import { addAnalyticsMeta } from '../../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../../base/commands/commandModule';
import { pluginKeys } from '../../../base/editor/pluginKeys';
import { paragraphsAndListItems } from '../../../base/lists/listHelpers';
import { indent as indentItem, outdent as outdentItem } from '../../../base/lists/listItemHelpers';
import { indent, outdent } from '../../../base/lists/paragraphHelpers';
import { mapPosThrough } from '../../../base/utils/docUtils';
import { trimSelectionRange } from '../../../base/utils/selectionUtils';
import { touchesParagraph } from './touchesParagraph';

/** `indent` and `outdent`: one level for every list item and every other paragraph of the selection. */
export const indentCommand: CommandModule = {
  execCommand(name, _value, state, dispatch) {
    const { selection, doc, tr, storedMarks } = state;
    const range = trimSelectionRange(selection.ranges[0]);
    if (!dispatch) return touchesParagraph(range);
    const { listItems: items, paragraphs } = paragraphsAndListItems(doc, range);
    if (!items.length && !paragraphs.length) return false;
    const isOutdent = name === 'outdent';
    for (const { pos } of items) (isOutdent ? outdentItem : indentItem)(tr, mapPosThrough(tr, pos));
    for (const { pos } of paragraphs) (isOutdent ? outdent : indent)(tr, mapPosThrough(tr, pos));
    tr.setStoredMarks(storedMarks).setMeta(pluginKeys.selectMenu, { forceCalc: true });
    dispatch(
      addAnalyticsMeta(
        tr,
        'note-format',
        `${isOutdent ? 'outdent' : 'indent'}-${paragraphs.length ? 'paragraph' : 'list'}`,
      ),
    );
    return true;
  },
};
