/*
 * Builds a serializer from the `toClipboard` rules in the specs of a schema's nodes and marks.
 */
import type { DOMSerializer, Schema } from 'prosemirror-model';
import { MarkupSerializer, outputRules } from '../../base/vqml/MarkupSerializer';

/** Writes content as clipboard HTML. */
export class ClipboardSerializer extends MarkupSerializer {
  static fromSchema(schema: Schema): ClipboardSerializer {
    // Built on the first call and then kept with the schema, under a key of its own so that it
    // doesn't mix with ProseMirror's cached `domSerializer`.
    schema.cached.clipboardSerializer ??= new ClipboardSerializer(
      ClipboardSerializer.nodesFromSchema(schema),
      ClipboardSerializer.marksFromSchema(schema),
    );
    return schema.cached.clipboardSerializer;
  }

  static nodesFromSchema(schema: Schema): DOMSerializer['nodes'] {
    return outputRules(schema.nodes, spec => spec.toClipboard, true);
  }

  static marksFromSchema(schema: Schema): DOMSerializer['marks'] {
    return outputRules(schema.marks, spec => spec.toClipboard);
  }
}
