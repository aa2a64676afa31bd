/**
 * Digits and signs as others write them: Chinese and Japanese input methods and spreadsheets have wide ones, and well-set
 * text has a minus of its own.
 */
export const narrow = (text: string): string =>
  text.replace(/[\uff01-\uff5e\uffe5]+/g, wide => wide.normalize('NFKC')).replaceAll('\u2212', '-');
