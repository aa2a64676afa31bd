/*
 * Draws a graph as seen from afar out of the nodes that the painter holds at the moment. A rebuild
 * groups the nodes by community number, replaces the dots, then replaces the areas and their
 * labels. It also leaves behind the number of communities, which the painter weighs when it
 * chooses between areas and sprites. Nothing here watches the data or the theme, so a change of
 * either needs a new call of initAreaLayer.
 */
import { Container, Graphics, Particle, ParticleContainer, Text } from 'pixi.js';
import { GraphType } from '../base/graphTypes';
import { hasFastWebGL } from '../base/platform';
import type { DrawnNode } from './drawnGraph';
import type { PainterOptions, PainterState } from './PainterState';
import { drawRoundedHull } from './roundedHull';
import { tagText } from './sprites/NodeSprite';
import type { GraphTheme } from './theme';

interface Community {
  nodes: string[];
  points: [number, number][];
  tags: string[];
}

const dotSize = 20;
/**
 * A community of one or two nodes gets no area and no label, and does not count.
 */
const smallestWithHull = 3;
/** Phones refuse larger textures. */
const largestTexture = 2048;

/** The view from afar: a dot for every note, and an area with its tags for every community. */
export class CommunityLayer {
  /** A cheap dot for every node, shown at any scale. */
  readonly dotLayer = new Container();
  readonly areaLayer = new Container();
  /** Of those that have a hull. */
  communityCount = 0;

  constructor(
    private readonly painter: PainterState,
    private readonly colorGenerator: PainterOptions['colorGenerator'],
  ) {}

  /** Rebuilds the layer from the data. */
  initAreaLayer(): void {
    const communities = this.collectCommunities();
    this.drawDots();
    // removeChildren only detaches the old drawings and hands them back; destroying them frees
    // what they hold.
    for (const child of this.areaLayer.removeChildren()) child.destroy();
    this.communityCount = 0;

    const hulls = new Graphics();
    const labels: Text[] = [];
    // Sorting by number fixes the stacking: where areas overlap, the higher number lies on top,
    // whatever the order of the nodes.
    for (const [key, community] of [...communities].sort(([a], [b]) => a - b)) {
      if (community.points.length < smallestWithHull) continue;
      this.communityCount += 1;
      community.tags = [...new Set(community.tags)];
      const color = this.colorGenerator(key);
      if (drawRoundedHull(hulls, community.points))
        hulls.fill({ color, alpha: 0.8 }).stroke({ width: 5, color: this.painter.theme.areaLine });
      const isLabelled = this.painter.config.isAuthorized || this.painter.type === GraphType.MobileKnowledge;
      if (isLabelled && community.tags.length > 0) labels.push(communityLabel(community));
    }
    // The areas go in first, so that no area covers a label.
    this.areaLayer.addChild(hulls, ...labels);
  }

  /**
   * Only undefined means no community; number 0 is a group like the others. A node gives at most
   * its first tag, and a blank one is dropped.
   */
  private collectCommunities(): Map<number, Community> {
    const communities = new Map<number, Community>();
    for (const { id, x, y, community, tags } of this.painter.data?.nodes ?? []) {
      if (community === undefined) continue;
      const entry = communities.get(community) ?? { nodes: [], points: [], tags: [] };
      communities.set(community, entry);
      entry.nodes.push(id);
      entry.points.push([x, y]);
      const tag = tags?.[0]?.tagTitle?.trim();
      if (tag) entry.tags.push(tag);
    }
    return communities;
  }

  private drawDots(): void {
    for (const child of this.dotLayer.removeChildren()) child.destroy({ children: true });
    this.dotLayer.addChild(createDots(this.painter.data?.nodes ?? [], this.painter.theme));
  }
}

/** A dot at every node's place. A plain canvas draws shapes far faster than it copies pictures. */
function createDots(nodes: readonly DrawnNode[], { textures, dot }: GraphTheme): Container {
  if (!hasFastWebGL()) {
    const dots = new Graphics();
    for (const { x, y } of nodes) dots.circle(x, y, 7);
    return nodes.length > 0 ? dots.fill(dot) : dots;
  }
  const texture = textures.node;
  // A texture 80 wide gets the scale 0.25, which makes the dot 20 wide.
  const scale = dotSize / texture.width;
  const particles = nodes.map(
    ({ x, y }) => new Particle({ texture, x, y, anchorX: 0.5, anchorY: 0.5, scaleX: scale, scaleY: scale }),
  );
  const dots = new ParticleContainer({ texture, particles, dynamicProperties: { position: false } });
  // What never changes is handed to the graphics chip only on demand.
  dots.update();
  return dots;
}

/**
 * The font grows with the root of the node count: 16 nodes give 48, 4 give 24, and 3 would give
 * about 21 but are held at 24.
 */
function communityLabel({ points, tags }: Community): Text {
  const count = points.length;
  const fontSize = Math.max((Math.sqrt(count) / 2) * 24, 24);
  const label = new Text({
    text: tags
      .slice(0, 2)
      .map(tag => `\n${tagText(tag)}`)
      .join(''),
    style: {
      fontSize,
      fill: 0xffffff,
      fontFamily: ['PingFang SC', 'sans-serif'],
      fontWeight: '400',
      align: 'center',
      lineHeight: fontSize + 10,
      dropShadow: { color: 0x000000, alpha: 0.5, angle: 0, blur: 15, distance: 0 },
    },
    // Labels only show at half size and below.
    resolution: devicePixelRatio / 2,
  });
  const { width, height } = label;
  // The size is known only once the text exists. A label 4096 wide is held to a resolution of 0.5,
  // which gives 2048 pixels.
  label.resolution = Math.min(label.resolution, largestTexture / Math.max(width, height));
  const sum = points.reduce(([sx, sy], [x, y]) => [sx + x, sy + y], [0, 0]);
  // The label's position is its top left corner, so half its size is taken off the mean of the
  // points.
  label.position.set(sum[0] / count - width / 2, sum[1] / count - height / 2 - 15);
  return label;
}
