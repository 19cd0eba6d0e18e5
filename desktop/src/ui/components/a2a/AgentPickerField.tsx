/*
 * Turns a list of agent options into a searchable select with a label beside it. The current
 * `value` is looked up in `options`, and the match supplies the picture, name and second line of
 * the closed control. Without a match the control falls back to an icon and the placeholder. The
 * component holds no state: a choice goes out through `onChange` and comes back as `value`.
 */
import { Bot, MessageCircle } from 'lucide-react';
import { AgentAvatar } from '../shared/AgentAvatar';
import { SearchSelect } from '../shared/SearchSelect';
import type { AgentPickerOption } from './chat-choices';

interface AgentPickerFieldProps {
  label: string;
  /** Above the list: what is chosen, and what for. */
  title: string;
  description: string;
  value: string;
  options: AgentPickerOption[];
  placeholder: string;
  icon: 'target' | 'assistant';
  /**
   * Shown only when there are no options and nothing is loading. With options present, an empty
   * list means that the search missed, and the text is "No matching agents".
   */
  emptyText: string;
  /** More of them may be on their way. */
  isLoading?: boolean;
  disabled?: boolean;
  onChange: (value: string) => void;
}

/**
 * Uses `||` rather than `??`, so an empty description also gives way to the detail.
 */
const aboutOf = ({ description, detail }: AgentPickerOption): string => description || detail || '';

/**
 * An option with an empty `value` yields '' instead of a picture, and the closed control then
 * shows the icon even though that option is chosen. The avatar's label is empty because the
 * agent's name stands next to it as text.
 */
const pictureOf = ({ avatarUrl, agentLabel, label, value }: AgentPickerOption, size: number) =>
  value && <AgentAvatar avatarUrl={avatarUrl} name={agentLabel ?? label} slug={value} size={size} label="" />;

/** A choice of one agent, with its face and its owner. */
export function AgentPickerField(props: AgentPickerFieldProps) {
  const { label, title, description, value, options, placeholder, icon, emptyText, onChange } = props;
  const chosen = options.find((option) => option.value === value);
  const Icon = icon === 'assistant' ? Bot : MessageCircle;
  return (
    <div className="flex items-center gap-2">
      <span className="w-18 shrink-0 text-sm font-medium text-ink-500" aria-hidden="true">
        {label}
      </span>
      <SearchSelect
        aria-label={label}
        value={value}
        onChange={onChange}
        disabled={props.disabled}
        searchPlaceholder="Search agents..."
        emptyText={props.isLoading ? 'Loading agents...' : options.length ? 'No matching agents' : emptyText}
        options={options.map((option) => ({
          value: option.value,
          label: option.label,
          description: aboutOf(option),
          picture: pictureOf(option, 28),
          disabled: option.disabled,
        }))}
        heading={
          <>
            <p className="font-medium text-ink-800">{title}</p>
            <p className="text-sm text-ink-500">{description}</p>
          </>
        }
        face={
          <span className="flex min-w-0 items-center gap-2.5">
            {(chosen && pictureOf(chosen, 24)) || (
              <Icon size={16} className="mx-1 shrink-0 text-ink-500" aria-hidden="true" />
            )}
            <span className="min-w-0">
              <span className="block truncate text-ink-800">{chosen?.label ?? placeholder}</span>
              {chosen && aboutOf(chosen) && (
                <span className="block truncate text-sm text-ink-500">{aboutOf(chosen)}</span>
              )}
            </span>
          </span>
        }
        className="h-auto min-h-12 min-w-0 flex-1 py-1.5"
      />
    </div>
  );
}
