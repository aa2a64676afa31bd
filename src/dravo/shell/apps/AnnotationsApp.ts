import type { AppHandles, MediatorApp } from '../../../common/host/mediator/MediatorApp';
import { sourceRuns } from '../../../common/trust/addresses';
import type { AnnotationRequest } from '../../media/images/Annotate';

/** Takes a picture that is to be drawn on. The host has the screen for that, so the editor stays active. */
export class AnnotationsApp implements MediatorApp {
  readonly appType = 'background';
  readonly runCommands = ['annotations-load'];
  private handles!: AppHandles;

  init(_: unknown, handles: AppHandles): void {
    this.handles = handles;
  }

  setup(): true {
    return true;
  }

  cleanup(): void {}

  activate(): boolean {
    return false;
  }

  deactivate(): void {}

  run(_: string, request: AnnotationRequest): boolean {
    if (sourceRuns(request.url)) return false;
    this.handles.notifyAsync('annotate', { ...request, src: request.url });
    return true;
  }
}
