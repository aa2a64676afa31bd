/*
 * Offers the follow-up questions of the record on the current page as buttons, and hands the text
 * of the one clicked to the caller before reporting the click.
 */
import { Icon } from '../../../common/ui/icons/Icon';
import { TipTarget } from '../../../common/ui/tooltip/TipTarget';
import { kordoL10n } from '../../base/l10n/localizer';
import type { AIWriteRecord } from '../gateway/writeRecords';
import { report } from './aiAnalytics';
import { aiIcons } from './aiIcons';
import classes from './popover.module.css';

export interface AIQuestionBoxProps {
  currPage: number;
  aiWriteRecordList: readonly AIWriteRecord[];
  onClick: (question: string) => void;
}

/** The questions that the assistant suggests to go on with. */
export function AIQuestionBox({ currPage, aiWriteRecordList, onClick }: AIQuestionBoxProps) {
  // Pages count from 1. No record or no list gives an empty array, and then nothing is drawn.
  // Repeated questions are dropped below because the text serves as the React key, which must be
  // unique among the buttons.
  const questions = aiWriteRecordList[currPage - 1]?.questionList ?? [];
  if (!questions.length) return null;
  return (
    <div className={classes.questions}>
      <TipTarget tip={kordoL10n.t('ai question tips')} delay={100}>
        <Icon icon={aiIcons.questions} size={18} />
      </TipTarget>
      <div>
        {[...new Set(questions)].map(question => (
          <button
            key={question}
            type="button"
            className={classes.question}
            onClick={() => {
              onClick(question);
              report('action_question_click');
            }}
          >
            {question}
          </button>
        ))}
      </div>
    </div>
  );
}
