/*
 * Builds the serializer for copied content from the `toClipboard` rules in the specs of the
 * schema's nodes and marks.
 */
import type { DOMSerializer, Schema } from 'prosemirror-model';
import { MarkupSerializer, outputRules } from '../base/vqml/MarkupSerializer';

const collectToClipboard = (types: Schema['nodes'] | Schema['marks'], withText = false) =>
  outputRules(types, spec => spec.toClipboard, withText);

/** Writes content as clipboard HTML. */
export class ClipboardSerializer extends MarkupSerializer {
  /**
   * Kept on the schema, so later calls with the same schema get the same serializer.
   */
  static fromSchema(schema: Schema): ClipboardSerializer {
    schema.cached.clipboardSerializer ??= new ClipboardSerializer(
      ClipboardSerializer.nodesFromSchema(schema),
      ClipboardSerializer.marksFromSchema(schema),
    );
    return schema.cached.clipboardSerializer;
  }

  /**
   * Nodes alone ask for text, which is a node type in ProseMirror and never a mark.
   */
  static nodesFromSchema(schema: Schema): DOMSerializer['nodes'] {
    return collectToClipboard(schema.nodes, true);
  }

  static marksFromSchema(schema: Schema): DOMSerializer['marks'] {
    return collectToClipboard(schema.marks);
  }
}
