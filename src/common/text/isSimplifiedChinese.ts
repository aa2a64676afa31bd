/** A device may name the script, too, as "zh_CN_#Hans" and "zh-Hans-CN" do, or the language alone. */
export const isSimplifiedChinese = (locale: string): boolean => /^zh(?:$|[_-](?:CN|Hans))/.test(locale);
