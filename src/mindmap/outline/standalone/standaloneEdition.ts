import type { Edition } from '../Edition';
import { pressBackspace } from './deleteEdited';
import { pressEnter } from './pressEnter';
import { Toolbar } from './Toolbar';

export const standaloneEdition: Edition = { Tools: Toolbar, hasNodeMenu: false, pressEnter, pressBackspace };
