import { isInLastingField } from '../../../common/dom/fieldInUse';
import { NoteLives } from '../../../common/note/NoteLives';

/** Whatever works for the open note ties itself to `noteLives.current`. */
export const noteLives = new NoteLives(
  // That of a contact card is no form field.
  () => isInLastingField() || document.activeElement?.matches('.vq-editable') === true,
);
