/*
 * Builds the callback that names the user behind each added or deleted change and gives that user
 * a colour, kept in the caller's `colorMapping` so that later calls with the same map find it
 * again.
 */
import type { ID, PermanentUserData } from 'yjs';
import type { DescribeChange } from './renderShared';

export interface UserColor {
  light: string;
  dark: string;
}

export interface VersionColors {
  colors: readonly UserColor[];
  colorMapping: Map<string, UserColor>;
  permanentUserData: PermanentUserData | null;
}

/** A colour that no user has yet, while there is one. */
function drawColor(colors: readonly UserColor[], given: Map<string, UserColor>): UserColor {
  // Colours are compared by identity, so the map has to hold the very objects of `colors`: an
  // equal copy would leave its colour counted as free.
  const used = new Set(given.values());
  const free = colors.filter(color => !used.has(color));
  const choice = free.length ? free : colors;
  return choice[Math.floor(Math.random() * choice.length)];
}

/** Says of each change that a version shows who made it. */
export function changeDescriber({
  colors,
  colorMapping,
  permanentUserData,
}: VersionColors): DescribeChange | undefined {
  if (!permanentUserData) return;
  return (type, id: ID) => {
    const user =
      type === 'added'
        ? permanentUserData.getUserByClientId(id.client)
        : permanentUserData.getUserByDeletedId(id);
    if (!colorMapping.has(user)) colorMapping.set(user, drawColor(colors, colorMapping));
    return { user, type, color: colorMapping.get(user) };
  };
}
