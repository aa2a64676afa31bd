const mostUnits = 100;

/** The title as far as there is room for it; a Chinese character takes the room of two letters. */
export function limitTitle(title: string): string {
  let units = 0;
  for (let index = 0; index < title.length; index++) {
    units += /[\u4e00-\u9fa5]/.test(title[index]) ? 2 : 1;
    if (units > mostUnits) return title.slice(0, index);
  }
  return title;
}
