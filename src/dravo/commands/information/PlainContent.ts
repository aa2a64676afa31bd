/*
 * Answers a query with the note's rendered text, or with a fixed marker where that text comes out
 * empty.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { renderedText } from './renderedText';

export class PlainContent extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('PlainContent', 'plainContent');
  }

  override queryCommandValue(): { content: string } {
    return { content: renderedText(this.editor!.field) || '[EDITOR_EMPTY]' };
  }
}
