/**
 * What words are made of: the letters of Unicode 6.3 inside the Basic Multilingual Plane, however new the
 * browser's own tables are. First what became a letter later, then the two that no longer are.
 */
const later =
  '\\u037F\\u0528-\\u052F\\u0560\\u0588\\u05EF\\u0860-\\u086A\\u0870-\\u0887\\u0889-\\u088F\\u08A1\\u08AD-\\u08C9\\u0978\\u0980\\u09FC\\u0AF9\\u0C34\\u0C5A\\u0C5C\\u0C5D\\u0C80\\u0CDC\\u0CDD\\u0D04\\u0D54-\\u0D56\\u0D5F\\u0E86\\u0E89\\u0E8C\\u0E8E-\\u0E93\\u0E98\\u0EA0\\u0EA8\\u0EA9\\u0EAC\\u13F5\\u13F8-\\u13FD\\u16F1-\\u16F8\\u170D\\u171F\\u1878\\u191D\\u191E\\u19B0-\\u19C0\\u19C8\\u19C9\\u1B4C\\u1C80-\\u1C8A\\u1C90-\\u1CBA\\u1CBD-\\u1CBF\\u1CF2\\u1CF3\\u1CFA\\u2C2F\\u2C5F\\u312E\\u312F\\u31BB-\\u31BF\\u4DB6-\\u4DBF\\u9FCD-\\u9FFF\\uA698-\\uA69D\\uA78F\\uA794-\\uA79F\\uA7AB-\\uA7DC\\uA7F1-\\uA7F7\\uA8FD\\uA8FE\\uA9E0-\\uA9E4\\uA9E6-\\uA9EF\\uA9FA-\\uA9FE\\uAA7E\\uAA7F\\uAB30-\\uAB5A\\uAB5C-\\uAB69\\uAB70-\\uABBF\\u{10000}-\\u{10FFFF}';

export const letters = `(?:(?![${later}])[\\p{L}\\u1885\\u1886])+`;
