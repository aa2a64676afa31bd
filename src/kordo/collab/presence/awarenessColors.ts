const cycle = ['#00BF66', '#00CBC6', '#0097FF', '#7D58D3', '#D94379', '#FF7A00', '#F0CE16', '#8BC206'];
let taken = 0;

export const nextAwarenessColor = (): string => cycle[taken++ % cycle.length];

/** Gives each device a colour of its own, and always the same one. */
export function deviceColors(): (userDeviceID: string) => string {
  const given = new Map<string, string>();
  return userDeviceID => {
    const color = given.get(userDeviceID) ?? nextAwarenessColor();
    given.set(userDeviceID, color);
    return color;
  };
}
