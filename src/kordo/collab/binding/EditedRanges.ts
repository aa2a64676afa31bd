import type { Transaction } from 'prosemirror-state';

/** Where the last change was. Writing that goes on elsewhere is a step of its own. */
export class EditedRanges {
  private ranges: number[] = [];

  /** Others have changed the note. */
  follow({ mapping }: Transaction): void {
    this.ranges = this.ranges.map((pos, i) => mapping.map(pos, i % 2 ? 1 : -1));
  }

  /** Takes in a change; answers whether it goes on where the last one was. Formatting moves nothing. */
  goesOn({ mapping }: Transaction): boolean {
    const [first] = mapping.maps;
    let touches = !this.ranges.length;
    let moves = false;
    first?.forEach((start, end) => {
      moves = true;
      for (let i = 0; i < this.ranges.length; i += 2)
        touches ||= start <= this.ranges[i + 1] && end >= this.ranges[i];
    });
    const changed: number[] = [];
    mapping.maps.at(-1)?.forEach((_from, _to, start, end) => {
      changed.push(start, end);
    });
    if (changed.length) this.ranges = changed;
    return touches || !moves;
  }
}
