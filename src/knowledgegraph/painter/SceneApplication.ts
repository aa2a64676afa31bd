import { CanvasRenderer, Container, type Renderer, Ticker, WebGLRenderer } from 'pixi.js';
import { hasFastWebGL } from '../base/platform';

// The library's own clock only clears up behind the drawing: it would wake a resting phone for each frame.
Ticker.system.autoStart = false;

export interface SceneOptions {
  width: number;
  height: number;
  backgroundColor: string | number;
}

/**
 * A canvas and the scene drawn on it. Nothing runs by itself: each change that must show ends with
 * `render`, and the calls of one frame are drawn together.
 */
export class SceneApplication {
  readonly canvas = document.createElement('canvas');
  readonly stage = new Container();
  /** None until the drawing context stands, a moment after construction. */
  private renderer: Renderer | null = null;
  private frame = 0;
  private isDestroyed = false;

  /** `fail` hears when no drawing context can be had: nothing will show then. */
  constructor(
    private readonly options: SceneOptions,
    fail?: (error: unknown) => void,
  ) {
    this.canvas.style.width = `${options.width}px`;
    this.canvas.style.height = `${options.height}px`;
    // A phone takes the context away from a page in the background.
    this.canvas.addEventListener('webglcontextrestored', this.render);
    this.start().catch(error => {
      if (!this.isDestroyed) fail?.(error);
    });
  }

  readonly render = (): void => {
    if (this.frame === 0 && !this.isDestroyed) this.frame = requestAnimationFrame(this.draw);
  };

  setBackground(colour: string | number): void {
    this.options.backgroundColor = colour;
    if (this.renderer) this.renderer.background.color = colour;
  }

  resize(width: number, height: number): void {
    Object.assign(this.options, { width, height });
    this.renderer?.resize(width, height);
  }

  destroy(): void {
    this.isDestroyed = true;
    cancelAnimationFrame(this.frame);
    this.canvas.removeEventListener('webglcontextrestored', this.render);
    this.canvas.remove();
    this.stage.destroy({ children: true });
    this.renderer?.destroy();
    this.renderer = null;
  }

  private readonly draw = (): void => {
    this.frame = 0;
    Ticker.system.update();
    // A context that is lost draws again once it is back.
    this.renderer?.render({ container: this.stage });
  };

  private async start(): Promise<void> {
    const renderer = hasFastWebGL() ? new WebGLRenderer() : new CanvasRenderer();
    await renderer.init({
      ...this.options,
      canvas: this.canvas,
      resolution: devicePixelRatio,
      autoDensity: true,
      antialias: true,
      skipExtensionImports: true,
    });
    if (this.isDestroyed) return renderer.destroy();
    this.renderer = renderer as Renderer;
    this.setBackground(this.options.backgroundColor);
    this.resize(this.options.width, this.options.height);
    this.render();
  }
}
