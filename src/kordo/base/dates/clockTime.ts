export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** Hours and minutes by the wall clock. */
export const clockTime = (date: Date): string =>
  `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
