/** What fits between the margins of a page, in twentieths of a point. */
export interface PageRoom {
  width: number;
  height: number;
}

/** A4 with margins of two centimetres. */
export const usualRoom: PageRoom = { width: 9638, height: 14_570 };
