import type { Strings } from '../../../../common/text/Localizer';

export const en: Strings = {
  'placeholder-copy': 'Start writing',
  'placeholder-copy-mobile': 'Tap here to start writing',
};
