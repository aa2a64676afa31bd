/*
 * Builds a recommended link from a dashed line, arrow heads and a button picture, in a container
 * placed at the source node and turned towards the target. The dashed line holds the status for
 * the whole sprite, and show() derives from it how the arrows look and whether the button is
 * visible. The click handlers pass a choice of direction on to GraphEventBus, together with this
 * sprite.
 */
import { Container, type PointData, Rectangle, Sprite } from 'pixi.js';
import type { GraphEdge } from '../../base/graphTypes';
import type { DrawnNode } from '../drawnGraph';
import { GraphEventBus } from '../GraphEventBus';
import { EdgeArrows } from './EdgeArrows';
import type { EdgeSpriteArguments } from './EdgeSprite';
import { InteractiveEdgeLine } from './InteractiveEdgeLine';
import { type EdgeStatus, SpriteType } from './spriteTypes';

const arrowScale = 0.7;
const buttonWidth = 30;
const buttonHeight = 16;

/**
 * A link that the user may accept: dashed, and once selected with a button for either direction.
 * Its own x axis runs along the link from the source.
 */
export class RecommendEdgeSprite extends Container {
  /**
   * The same value as the inner line's, so `type` alone doesn't tell the two apart.
   */
  readonly type = SpriteType.interactiveEdge;
  readonly interactiveEdge: InteractiveEdgeLine;
  source!: DrawnNode;
  target!: DrawnNode;
  sourceGuid = '';
  targetGuid = '';
  sourcePoint: PointData | null = null;
  targetPoint: PointData | null = null;
  edgeType: GraphEdge['edgeType'];
  hasReverseLink = false;
  length = 0;
  isReuse = false;
  /** Where the two buttons answer, on this sprite's own axes, while the link is selected. */
  readonly leftBtn = new Rectangle(0, -buttonHeight / 2, buttonWidth, buttonHeight);
  readonly rightBtn = new Rectangle(0, -buttonHeight / 2, buttonWidth, buttonHeight);
  /**
   * One picture for both buttons: the two rectangles mark the parts of it that answer.
   */
  private readonly createLinkBtn: Sprite;
  private readonly arrows: EdgeArrows;

  constructor(args: EdgeSpriteArguments) {
    super();
    const { textures } = args.theme;
    this.interactiveEdge = new InteractiveEdgeLine(args, this);
    // The strip is 21 thick with the dash in its middle, at 10.5. Less this pivot and the −2 set
    // in doPosition(), the dash lies at −0.25, almost on the axis.
    this.interactiveEdge.pivot.set(0, 8.75);
    this.createLinkBtn = new Sprite({ texture: textures.createBtn, anchor: 0.5, angle: 90 });
    // Measured upright: after the turn by 90° the 75 runs along the link.
    this.createLinkBtn.setSize(24, 75);
    this.arrows = new EdgeArrows(this, textures, arrowScale);
    this.addChild(this.interactiveEdge);
    this.init(args);
    this.update();
  }

  init({ source, target, edgeType, hasReverseLink = false }: EdgeSpriteArguments): void {
    this.source = source;
    this.target = target;
    this.sourceGuid = source.nodeGuid;
    this.targetGuid = target.nodeGuid;
    this.edgeType = edgeType;
    this.hasReverseLink = hasReverseLink;
    this.arrows.attach(hasReverseLink);
    // On a short link it covers the arrows.
    this.addChild(this.createLinkBtn);
    this.show();
  }

  get status(): EdgeStatus {
    return this.interactiveEdge.status;
  }

  set status(status: EdgeStatus) {
    if (status === this.interactiveEdge.status) return;
    this.interactiveEdge.status = status;
    this.show();
  }

  update(): void {
    this.doPosition();
    this.interactiveEdge.update();
    this.visible = this.length > 0;
  }

  doPosition(): void {
    this.sourcePoint = { x: this.source.x, y: this.source.y };
    this.targetPoint = { x: this.target.x, y: this.target.y };
    const dx = this.targetPoint.x - this.sourcePoint.x;
    const dy = this.targetPoint.y - this.sourcePoint.y;
    this.length = Math.hypot(dx, dy);
    const middle = this.length / 2;
    this.createLinkBtn.position.set(middle, 0);
    // On a link 200 long the picture covers 62.5 to 137.5. The left button answers from 62 to 92
    // and the right one from 109 to 139, which leaves the plus between them out.
    this.leftBtn.x = middle - 38;
    this.rightBtn.x = middle + 9;
    // Here the arrow is 16 × 0.7 = 11.2 wide, so at a length of 200 its centre stands at 200 − 5.6
    // − 10 = 184.4.
    this.arrows.place(16, this.length - this.arrows.rightArrow.width / 2 - 10);
    this.interactiveEdge.position.set(0, -2);
    this.position.copyFrom(this.sourcePoint);
    this.rotation = Math.atan2(dy, dx);
  }

  /** Asks for the link against the drawn direction. */
  leftBtnClickHandler(): void {
    GraphEventBus.trigger('leftBtn.click', { elem: this, source: this.target, target: this.source });
  }

  /** Asks for the link as it is drawn. */
  rightBtnClickHandler(): void {
    GraphEventBus.trigger('rightBtn.click', { elem: this, source: this.source, target: this.target });
  }

  reuse(args: EdgeSpriteArguments): void {
    this.isReuse = true;
    // Comes before init(): it puts the status back to 'general', which show() reads there.
    this.interactiveEdge.reuse(args, this);
    this.init(args);
    this.update();
  }

  override destroy(): void {
    super.destroy({ children: true });
  }

  private show(): void {
    // Both 'highlight' and 'active' colour the arrows, but the button waits for 'active'.
    this.arrows.highlight(this.status !== 'general');
    this.createLinkBtn.visible = this.status === 'active';
  }
}
