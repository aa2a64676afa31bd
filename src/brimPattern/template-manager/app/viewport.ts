import { setViewport } from '../../looks/setViewport';

const upTo = (maximum: number) =>
  `width=device-width, initial-scale=1, minimum-scale=1, maximum-scale=${maximum}, user-scalable=yes`;

/**
 * While the manager is what the user looks at, the page has one scale. Returns how to give the page its own
 * setting back.
 */
export function holdScale(): () => void {
  const before = setViewport(upTo(1));
  return () => void setViewport(before || upTo(2));
}
