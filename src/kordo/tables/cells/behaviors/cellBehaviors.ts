import type { CellType } from '../cellTypes';
import { AttachmentTypeBehaviorManager } from './attachmentBehavior';
import type { CellTypeBehavior } from './CellTypeBehavior';
import { CheckBoxTypeBehaviorManager } from './checkBoxBehavior';
import { CreateTimeTypeBehaviorManager, DateTypeBehaviorManager } from './dateBehaviors';
import { DegreeTypeBehaviorManager, ProgressBarTypeBehaviorManager } from './levelBehaviors';
import { MemberTypeBehaviorManager } from './memberBehavior';
import { SelectTypeBehaviorManager } from './selectBehavior';
import {
  CurrencyTypeBehaviorManager,
  NumberTypeBehaviorManager,
  PercentTypeBehaviorManager,
  TextTypeBehaviorManager,
} from './textAndNumberBehaviors';

type BehaviorManager = new (
  verifyTip: HTMLElement | null,
  viewContainer: HTMLElement | null,
) => CellTypeBehavior;

/** What runs the cells of each type. */
export const cellBehaviors: { readonly [type in CellType]: BehaviorManager } = {
  text: TextTypeBehaviorManager,
  number: NumberTypeBehaviorManager,
  percent: PercentTypeBehaviorManager,
  currency: CurrencyTypeBehaviorManager,
  singleSelect: SelectTypeBehaviorManager,
  multipleSelect: SelectTypeBehaviorManager,
  member: MemberTypeBehaviorManager,
  checkBox: CheckBoxTypeBehaviorManager,
  date: DateTypeBehaviorManager,
  attachment: AttachmentTypeBehaviorManager,
  degree: DegreeTypeBehaviorManager,
  progressBar: ProgressBarTypeBehaviorManager,
  createTime: CreateTimeTypeBehaviorManager,
};
