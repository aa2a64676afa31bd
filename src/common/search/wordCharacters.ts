/**
 * Which characters make words, as of Unicode 8.0 and inside the Basic Multilingual Plane, however new the
 * browser's own tables are: these became letters or marks later.
 */
const later =
  // biome-ignore lint/suspicious/noMisleadingCharacterClass: single characters, none of them combined
  /[\u0560\u0588\u05EF\u07FD\u0860-\u086A\u0870-\u0887\u0889-\u088F\u0897-\u089F\u08B5-\u08E1\u09FC\u09FE\u0AFA-\u0AFF\u0B55\u0C04\u0C3C\u0C5C\u0C5D\u0C80\u0CDC\u0CDD\u0CF3\u0D00\u0D04\u0D3B\u0D3C\u0D54-\u0D56\u0D81\u0E86\u0E89\u0E8C\u0E8E-\u0E93\u0E98\u0EA0\u0EA8\u0EA9\u0EAC\u0EBA\u0ECE\u170D\u1715\u171F\u180F\u1878\u1ABF-\u1ADD\u1AE0-\u1AEB\u1B4C\u1C80-\u1C8A\u1C90-\u1CBA\u1CBD-\u1CBF\u1CF7\u1CFA\u1DF6-\u1DFB\u2C2F\u2C5F\u312E\u312F\u31BB-\u31BF\u4DB6-\u4DBF\u9FD6-\u9FFF\uA7AE\uA7AF\uA7B8-\uA7DC\uA7F1-\uA7F6\uA82C\uA8C5\uA8FE\uA8FF\uAB66-\uAB69]/;

/** Scripts whose words aren't set apart by spaces. */
const cjk =
  /[\u1100-\u11FF\u2E80-\u312F\u3130-\u31BF\u31F0-\u9FFF\uA960-\uA97F\uAC00-\uD7FF\uF900-\uFAFF\uFE30-\uFE4F\uFF61-\uFFDC]/;

export const isWordCharacter = (char: string): boolean =>
  /^[\p{L}\p{M}\p{Nd}]$/u.test(char) && !later.test(char);

export const isCjk = (char: string): boolean => cjk.test(char);

const unicode = (code: number) => `\\u${code.toString(16).padStart(4, '0')}`;

/** The inside of a character class for the code units that pass the test. */
function classOf(test: (char: string) => boolean): string {
  let text = '';
  let start = -1;
  for (let code = 0; code <= 0x10000; code++) {
    const isIn = code < 0x10000 && test(String.fromCharCode(code));
    if (isIn && start < 0) start = code;
    if (isIn || start < 0) continue;
    text += code - start > 1 ? `${unicode(start)}-${unicode(code - 1)}` : unicode(start);
    start = -1;
  }
  return text;
}

interface CharacterClasses {
  /** What stands between words. */
  separator: string;
  /** Where a word may begin or end: Chinese, Japanese and Korean text everywhere. */
  boundary: string;
}

let known: CharacterClasses | undefined;

/** Built when the first search needs them. */
export function characterClasses(): CharacterClasses {
  known ??= {
    separator: `[^${classOf(isWordCharacter)}_\\uff3f]`,
    boundary: `[^${classOf(char => isWordCharacter(char) && !isCjk(char))}]`,
  };
  return known;
}
