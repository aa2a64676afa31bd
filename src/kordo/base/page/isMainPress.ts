import { browserChecks } from '../../../common/dom/browserChecks';

/** On a Mac, Ctrl makes a press one for the menu. */
export const isMainPress = ({ button, ctrlKey }: Pick<MouseEvent, 'button' | 'ctrlKey'>): boolean =>
  button === 0 && !(ctrlKey && browserChecks.isMac);
