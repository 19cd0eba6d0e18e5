/*
 * Makes the transcript line of one call from the kind, title, change counts and output that the
 * neighbouring modules work out; the builder itself holds no state.
 */
import { type DiffStats, toolDiffStats } from './line-diff';
import type { LocalToolCall } from './tool-call';
import { resolveToolKind } from './tool-kinds';
import { toolOutputPart } from './tool-output';
import { cleanToolTitle, toolCallTitle } from './tool-title';

/** One line of a local agent's transcript, with its output or a word about it. */
export interface ToolSpec {
  id: string;
  kind: string;
  title: string;
  status: unknown;
  diffStats?: DiffStats;
  outputContent?: string;
  outputSummary?: string;
}

export class ToolSpecBuilder {
  buildToolSpec(call: LocalToolCall, { cwd }: { cwd?: string } = {}): ToolSpec {
    // Settled first, as the title is both chosen by the kind and cleaned of its label.
    const kind = resolveToolKind(call);
    return {
      id: call.id,
      kind,
      title: cleanToolTitle(kind, toolCallTitle(call, kind, cwd)),
      status: call.status,
      diffStats: toolDiffStats(call.content),
      ...toolOutputPart(call.content),
    };
  }
}
