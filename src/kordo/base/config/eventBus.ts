import { EventEmitter } from '../../../common/events/EventEmitter';

/** Events of the whole page, such as "selectionChange" and "focusCodeblock". */
export const eventBus = new EventEmitter();
