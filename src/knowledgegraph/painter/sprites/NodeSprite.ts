import { Container, type PointData, Text, type TextStyle } from 'pixi.js';
import type { GraphNode } from '../../base/graphTypes';
import { type GraphTheme, tagStyle, titleStyle } from '../theme';
import { NodeDot } from './NodeDot';
import { type NodeStatus, SpriteType } from './spriteTypes';

const longest = 20;

/** What a label shows of a text: 20 characters, the last one an ellipsis where more follow. */
function truncateText(text: string | null | undefined, limit = longest): string {
  // A title can be a whole page long: only its beginning is taken apart.
  const characters = Array.from(String(text ?? '').slice(0, limit * 2 + 2));
  return characters.length > limit ? `${characters.slice(0, limit - 1).join('')}…` : characters.join('');
}

export interface NodeSpriteArguments {
  guid: string;
  internalUrl?: string;
  /** The note whose two-way links are shown. */
  alwaysHighlight?: boolean;
  title?: string | null;
  tags?: GraphNode['tags'];
  theme: GraphTheme;
  size?: number;
}

/** The most of a renamed note's title that one line takes: a longer one breaks the screen's limits. */
const longestTitle = 100;
const tagGap = 5;
/** Sharp at twice the size, the largest there is. */
const textResolution = Math.min(devicePixelRatio * 2, 4);

export const tagText = (tag: string | null | undefined) => `『${truncateText(tag)}』`;

/** A node on the screen: its dot, with the title and the first tag below. */
export class NodeSprite extends Container {
  readonly type = SpriteType.node;
  readonly node: NodeDot;
  guid = '';
  internalUrl = '';
  title = '';
  tags: NonNullable<GraphNode['tags']> = [];
  readonly theme: GraphTheme;
  readonly styleTitle: TextStyle = titleStyle;
  readonly styleTag: TextStyle = tagStyle;
  tTitle?: Text;
  tTag?: Text;

  constructor(args: NodeSpriteArguments) {
    super();
    this.node = new NodeDot(args, this);
    this.theme = args.theme;
    this.init(args);
    this.draw();
  }

  init({ guid, internalUrl = '', title, tags }: NodeSpriteArguments): void {
    this.guid = guid;
    this.internalUrl = internalUrl;
    this.title = title ?? '';
    this.tags = tags ?? [];
  }

  draw(): void {
    this.addChild(this.node);
    this.drawText();
  }

  drawText(): void {
    this.tTitle = this.textObject(this.tTitle, truncateText(this.title), this.styleTitle);
    if (this.tags.length > 0)
      this.tTag = this.textObject(this.tTag, tagText(this.tags[0]?.tagTitle), this.styleTag);
    this.positionText();
  }

  positionText(): void {
    if (!this.tTitle) return;
    const top = this.size;
    this.tTitle.position.set(-this.tTitle.width / 2, top);
    this.addChild(this.tTitle);
    if (!this.tTag) return;
    this.tTag.position.set(-this.tTag.width / 2, top + this.tTitle.height + tagGap);
    this.addChild(this.tTag);
  }

  hideTag(): void {
    if (this.tTag) this.tTag.visible = false;
  }

  showTag(): void {
    if (this.tTag) this.tTag.visible = true;
  }

  hideText(): void {
    this.hideTag();
    if (this.tTitle) this.tTitle.visible = false;
  }

  showText(): void {
    this.showTag();
    if (this.tTitle) this.tTitle.visible = true;
  }

  /** A renamed note shows its new title in full. */
  updateTitle(text: string): void {
    if (!this.tTitle) return;
    this.tTitle.text = truncateText(text, longestTitle);
    this.positionText();
  }

  recycle(): void {
    for (const text of [this.tTitle, this.tTag]) {
      if (!text) continue;
      this.removeChild(text);
      text.text = '';
    }
  }

  reuse(args: NodeSpriteArguments): void {
    this.node.reuse(args, this);
    this.init(args);
    this.drawText();
  }

  get status(): NodeStatus {
    return this.node.status;
  }

  set status(status: NodeStatus) {
    this.node.status = status;
  }

  get size(): number {
    return this.node.size;
  }

  get point(): PointData {
    return { x: this.x, y: this.y };
  }

  set point({ x, y }: PointData) {
    this.position.set(x, y);
  }

  private textObject(existing: Text | undefined, text: string, style: TextStyle): Text {
    if (!existing) return new Text({ text, style, resolution: textResolution });
    existing.text = text;
    return existing;
  }
}
