/** What agents' model calls have used and cost. Texts are counted roughly: four characters are one token. */
import type { ThreadEvent } from '../control';
import type { Table } from '../data-file';
import { areaState, newId, nowText, type Service } from '../service';
import { turnsOf } from '../turns';
import { agentsOf } from './agents';
import { modelProvidersOf, PLATFORM_CATALOG, PLATFORM_PROVIDERS } from './model-providers';
import { type Thread, threadsOf } from './threads';

export interface ModelCall {
  call_id: string;
  completed_at: string;
  model_id: string;
  provider: string;
  /** Whether the platform's credits or the user's own key paid for it. */
  source_type: 'platform' | 'byok';
  input_tokens: number;
  /**
   * A part of input_tokens, not an addition to it: with 1300 input tokens, 1200 of them may be
   * counted here too.
   */
  cache_read_tokens: number;
  output_tokens: number;
  duration_ms: number;
  cost_usd: number;
  thread_id: string;
}

type Usage = Pick<ModelCall, 'input_tokens' | 'cache_read_tokens' | 'output_tokens' | 'duration_ms'>;

/** What an agent is told before the conversation begins. */
const INSTRUCTIONS_TOKENS = 1200;
const MODELS = PLATFORM_CATALOG.groups.flatMap(({ models }) => models);

class UsageRecords {
  private readonly calls: Table<ModelCall[]>;
  /**
   * Milliseconds of each thread's latest event, from which the next call's duration is measured.
   * The entry goes when the execution completes, so the idle time before the next prompt counts
   * for no call.
   */
  private readonly lastEventAt = new Map<string, number>();

  constructor(private readonly service: Service) {
    this.calls = service.data.table('model-calls');
    // Listeners hear only what is emitted after they join, so events from before this object
    // existed leave no record.
    turnsOf(service).onEvent((threadId, event) => this.follow(threadId, event));
  }

  of(userId: string): readonly ModelCall[] {
    return this.calls.get(userId) ?? [];
  }

  add(thread: Thread, usage: Usage, completedAt = nowText()): void {
    const choice = this.modelOf(thread);
    // Catalog prices are texts in dollars per token. A model that the catalog doesn't list, or
    // lists without a price, costs 0 instead of failing.
    const { prompt = '0', completion = '0' } = MODELS.find(({ id }) => id === choice.model_id)?.pricing ?? {};
    const cost_usd = usage.input_tokens * Number(prompt) + usage.output_tokens * Number(completion);
    const identity = { call_id: newId('call'), completed_at: completedAt, thread_id: thread.id };
    this.calls.push(thread.userId, { ...identity, ...choice, ...usage, cost_usd });
  }

  /** Each message and each set of tool calls is the answer to one call of the model. */
  private follow(threadId: string, { type, data }: ThreadEvent): void {
    // The time is noted before the early return below, because events of other types also move the
    // starting point. If user_message comes at 1000 ms and tool_calls at 3500 ms, the call took
    // 2500 ms. A thread's first event finds nothing noted and gives 0.
    const now = Date.now();
    const before = this.lastEventAt.get(threadId) ?? now;
    if (type === 'execution_complete') this.lastEventAt.delete(threadId);
    else this.lastEventAt.set(threadId, now);
    const thread = threadsOf(this.service).get(threadId);
    if (!thread || !['assistant_message', 'tool_calls'].includes(type)) return;
    // Only the latest prompt is counted on top of the instructions, not the earlier conversation.
    // A prompt of 400 characters gives 1200 + 100 = 1300.
    const told = INSTRUCTIONS_TOKENS + tokensIn(thread.lastPrompt?.content ?? '');
    this.add(thread, {
      input_tokens: told,
      cache_read_tokens: INSTRUCTIONS_TOKENS,
      output_tokens: tokensIn(type === 'tool_calls' ? JSON.stringify(data.tool_calls) : String(data.content)),
      duration_ms: now - before,
    });
  }

  /** The agent's own choice, else the user's active provider, else the platform's model. */
  private modelOf({ userId, agentSlug }: Thread): Pick<ModelCall, 'model_id' | 'provider' | 'source_type'> {
    // The cast checks nothing at run time; an agent that is missing or has no models falls through
    // to the provider below.
    const models = agentsOf(this.service).find(userId, agentSlug)?.config.models as
      | Record<string, { provider: string; id: string; source: ModelCall['source_type'] }>
      | undefined;
    const chosen = models?.reasoning;
    if (chosen) return { model_id: chosen.id, provider: chosen.provider, source_type: chosen.source };
    const providers = modelProvidersOf(this.service);
    const own = providers.find(userId, providers.settingsOf(userId).active_provider_id ?? '');
    if (own) {
      const model = own.extra_config.defaultModel;
      return { model_id: String(model || 'default'), provider: own.provider_type, source_type: 'byok' };
    }
    return { model_id: PLATFORM_CATALOG.defaults.reasoning, provider: PLATFORM_PROVIDERS[0]!, source_type: 'platform' };
  }
}

/**
 * Rounds up, so 5 characters are 2 tokens, while an empty text is 0.
 */
const tokensIn = (text: string): number => Math.ceil(text.length / 4);

export const usageOf = areaState((service) => new UsageRecords(service));
