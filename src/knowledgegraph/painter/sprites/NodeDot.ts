/*
 * Shows a node's dot in the picture that its status calls for, and carries the node's identifiers
 * and a reference to the owning sprite. init() serves new and reused dots alike, and show() turns
 * status and size into texture and dimensions.
 */
import { type PointData, Sprite, type Texture } from 'pixi.js';
import type { NodeSprite, NodeSpriteArguments } from './NodeSprite';
import type { NodeStatus } from './spriteTypes';

/** A selected dot brings its halo: so much larger is its picture. */
const activeScale = 3.5;

/** The round dot of a node: the part of it that answers the pointer. */
export class NodeDot extends Sprite {
  guid = '';
  internalUrl = '';
  alwaysHighlight = false;
  container!: NodeSprite;
  private nodeTexture!: Record<NodeStatus, Texture>;
  private currentStatus: NodeStatus = 'general';
  private currentSize = 20;

  constructor(args: NodeSpriteArguments, owner: NodeSprite) {
    super({ anchor: 0.5 });
    this.init(args, owner);
  }

  init(args: NodeSpriteArguments, owner: NodeSprite): void {
    const { guid = '', internalUrl = '', alwaysHighlight = false, size = 20, theme } = args;
    const { node, nodeHighlight, nodeActive } = theme.textures;
    this.guid = guid;
    this.internalUrl = internalUrl;
    this.alwaysHighlight = alwaysHighlight;
    this.container = owner;
    this.nodeTexture = { general: node, highlight: nodeHighlight, active: nodeActive };
    this.point = { x: 0, y: 0 };
    // Written to the fields, so that show() below runs once for both and also when the status is
    // the same as before the reuse.
    this.currentStatus = alwaysHighlight ? 'highlight' : 'general';
    this.currentSize = size;
    this.show();
  }

  reuse(args: NodeSpriteArguments, owner: NodeSprite): void {
    this.init(args, owner);
  }

  get status(): NodeStatus {
    return this.currentStatus;
  }

  set status(status: NodeStatus) {
    if (status === this.currentStatus) return;
    this.currentStatus = status;
    this.show();
  }

  get size(): number {
    return this.currentSize;
  }

  set size(size: number) {
    this.currentSize = size;
    this.setSize(size);
  }

  get point(): PointData {
    return { x: this.x, y: this.y };
  }

  set point({ x, y }: PointData) {
    this.position.set(x, y);
  }

  private show(): void {
    // A dot that is to stay highlighted never gets the general look, though its status still reads
    // 'general' once that is set.
    const look = this.alwaysHighlight && this.currentStatus === 'general' ? 'highlight' : this.currentStatus;
    this.texture = this.nodeTexture[look];
    // At size 20 the active picture is 70 wide. Its rimmed dot takes 25 of that, against 17 in the
    // other looks, and the rest is halo.
    this.setSize(this.currentSize * (look === 'active' ? activeScale : 1));
  }
}
