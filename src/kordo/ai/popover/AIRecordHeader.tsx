/*
 * Heads the answer with a back button, a caption and a pager. The caption comes from the first
 * record and so stays the same on every page, while the pager only asks the caller to change
 * currPage. It holds no state of its own.
 */
import { Icon } from '../../../common/ui/icons/Icon';
import { TipTarget } from '../../../common/ui/tooltip/TipTarget';
import { WriteMode } from '../../base/config/AIConfig';
import { kordoL10n } from '../../base/l10n/localizer';
import type { updateAIPopover } from '../../base/store/actions';
import { aiConfig, nameIn, scenarioOf } from '../context/scenarios';
import type { AIWriteRecord } from '../gateway/writeRecords';
import { aiIcons } from './aiIcons';
import classes from './popover.module.css';

export interface AIRecordHeaderProps {
  currPage?: number;
  aiWriteRecordList: readonly AIWriteRecord[];
  isChinese: boolean;
  onBack: () => void;
  updateAIPopover: (change: Parameters<typeof updateAIPopover>[0]) => void;
}

/** What the conversation began with. */
function captionOf(record: AIWriteRecord | undefined, isChinese: boolean): string | undefined {
  // Without a record or its request info both names are undefined, so the caption can end up
  // undefined too.
  const { scenarioName, description } = record?.requestInfo ?? {};
  const { defaultScenarioName, suggestedQuestionScenarioName } = aiConfig();
  const scenario = scenarioOf(scenarioName);
  // In these two scenarios the user's or the suggested words say more than the scenario's name.
  const isPrompt = scenarioName === defaultScenarioName || scenarioName === suggestedQuestionScenarioName;
  // A Create scenario also shows the input it was given. Others, such as one that reworks a text,
  // show their name in the user's language.
  return isPrompt || scenario?.type === WriteMode.Create ? description?.input : nameIn(isChinese, scenario);
}

export function AIRecordHeader({
  currPage = 1,
  aiWriteRecordList,
  isChinese,
  onBack,
  updateAIPopover,
}: AIRecordHeaderProps) {
  const caption = captionOf(aiWriteRecordList[0], isChinese);
  const { length } = aiWriteRecordList;
  const tip = `${kordoL10n.t('ai page tips 1')} ← → ${kordoL10n.t('ai page tips 2')}`;
  // On page 2 of 3 both buttons are active: back asks for 1 and next for 3. The bounds are kept
  // only by disabling a button at the first or last page, since the click itself doesn't check
  // them.
  const turn = (icon: typeof aiIcons.back, step: 1 | -1, isActive: boolean) => (
    <button
      type="button"
      className={classes.iconButton}
      aria-label={kordoL10n.t(step < 0 ? 'prevs' : 'next')}
      title={kordoL10n.t(step < 0 ? 'prevs' : 'next')}
      disabled={!isActive}
      onClick={() => updateAIPopover({ currPage: currPage + step })}
    >
      <Icon icon={icon} size={16} />
    </button>
  );
  return (
    <div className={classes.header}>
      <button
        type="button"
        className={classes.iconButton}
        aria-label={kordoL10n.t('ai close')}
        onClick={onBack}
      >
        <Icon icon={aiIcons.back} size={18} />
      </button>
      <TipTarget tip={caption} delay={100} className={classes.caption}>
        {caption}
      </TipTarget>
      {length > 0 && (
        <div className={classes.pager}>
          {turn(aiIcons.back, -1, currPage > 1)}
          <TipTarget tip={tip}>
            {currPage}/{length}
          </TipTarget>
          {turn(aiIcons.next, 1, currPage < length)}
        </div>
      )}
    </div>
  );
}
