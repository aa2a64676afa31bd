import '../../../common/ui/tokens.css';

export { DialogContainer } from './DialogContainer';
export { mountComponentLayer } from './mountComponentLayer';
export { renderTemplateManager, unmountTemplateManager } from './view/renderTemplateManager';
