/** The same time of day, so many days later: one on which the clocks change has another length. */
export function daysLater(time: number, days: number): number {
  const date = new Date(time);
  return date.setDate(date.getDate() + days);
}
