/** Every primitive in every variant, in both themes side by side: `?primitives=1` in development mode. */
import { Bell, Copy, MoreHorizontal, Pencil, Settings, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { AgentAvatar } from '../../components/shared/AgentAvatar';
import { Button, type ButtonProps } from '../../components/shared/Button';
import { CountBadge } from '../../components/shared/CountBadge';
import { Dialog } from '../../components/shared/Dialog';
import { EmptyState } from '../../components/shared/EmptyState';
import { ExternalLink } from '../../components/shared/ExternalLink';
import { Input } from '../../components/shared/Input';
import { Menu, MenuCheckItem, MenuItem, MenuLabel, MenuSeparator } from '../../components/shared/Menu';
import { MessageBox } from '../../components/shared/MessageBox';
import { Popover } from '../../components/shared/Popover';
import { SearchField } from '../../components/shared/SearchField';
import { SettingsSubsectionTitle } from '../../components/shared/SettingsSubsectionTitle';
import { Spinner, SpinnerLine } from '../../components/shared/Spinner';
import { Textarea } from '../../components/shared/Textarea';
import { Tooltip } from '../../components/shared/Tooltip';
import { FormParts } from '../FormParts';

/**
 * The type lets only real variants in, but does not notice a missing one: a variant added to
 * `Button` has to be added here by hand. `ghost-icon` is left out because this row writes the
 * variant's name as the button's text; it is drawn with the icon sizes instead.
 */
const variants: NonNullable<ButtonProps['variant']>[] = [
  'default',
  'brand',
  'secondary',
  'ghost',
  'panel-ghost',
  'panel-solid',
  'ghost-tint',
  'text',
  'outline-accent',
  'destructive',
  'destructive-ghost',
  'link',
];
/**
 * Each name is the end of a CSS variable: `ground` is painted with `var(--color-ground)`. The
 * strings must match the variables of the style sheet exactly, as a wrong name gives an empty
 * swatch and no error.
 */
const tokens = 'ground panel raised surface-secondary surface-tertiary line accent brand error warning success'.split(
  ' ',
);

/**
 * Draws the same gallery twice, and the columns differ only in their heading and in `colorScheme`,
 * which CSS hands down to everything inside. Each `Gallery` has its own state, so a search text or
 * an open dialog in the light column leaves the dark one as it was.
 */
export default function Primitives() {
  return (
    <main className="grid min-h-full grid-cols-2">
      <h1 className="sr-only">Basic controls</h1>
      {(['light', 'dark'] as const).map((scheme) => (
        <div key={scheme} style={{ colorScheme: scheme }} className="flex flex-col gap-8 bg-ground p-8 pt-12 text-ink">
          <h2 className="text-lg font-semibold text-ink-900">{scheme === 'light' ? 'Light' : 'Dark'}</h2>
          <Gallery />
        </div>
      ))}
    </main>
  );
}

/**
 * The children wrap onto new lines when a column is narrow. Content that should fill the width,
 * such as the fields and messages, brings its own `w-full` box, since a flex item otherwise takes
 * only the room it needs.
 */
const Row = ({ title, children }: { title: string; children: ReactNode }) => (
  <section>
    <SettingsSubsectionTitle>{title}</SettingsSubsectionTitle>
    <div className="flex flex-wrap items-center gap-2">{children}</div>
  </section>
);

/**
 * Holds state only for the controls that need it to be tried out: the search field, the dialog and
 * the check item. The rest is fixed or, like the plain inputs, keeps its own value. The form parts
 * bring their own state and their own dialog.
 */
function Gallery() {
  // Starts with a text, so that the field is seen filled at once.
  const [query, setQuery] = useState('draft');
  const [isDialogOpen, setDialogOpen] = useState(false);
  // Starts as true, so that the check item shows its mark when the menu is first opened.
  const [isPinned, setPinned] = useState(true);
  // Swatch labels drop the prefix: `surface-secondary` reads `secondary`, while its colour still
  // comes from the full name. The icon buttons need their `aria-label`, as the bell alone gives a
  // screen reader nothing to say. Badges are given 3 and 120 to compare one digit with three. Menu
  // items do nothing when chosen, and in the dialog Cancel and Delete both just close it. Avatars
  // are keyed by size, so a size may stand in that list only once.
  return (
    <>
      <Row title="Colours">
        {tokens.map((token) => (
          <span key={token} className="flex w-18 flex-col gap-1 text-xs text-ink-500">
            <span className="h-8 rounded-sm border border-line" style={{ background: `var(--color-${token})` }} />
            {token.replace('surface-', '')}
          </span>
        ))}
      </Row>
      <Row title="Text">
        <div className="flex flex-col gap-1">
          <span className="text-2xl font-semibold tracking-tight text-ink-900">Good morning, Ada</span>
          <span className="text-xl font-semibold text-ink-900">Three agents are at work</span>
          <span className="text-lg font-semibold text-ink-900">Review the quarterly draft</span>
          <p className="text-reading text-ink-800">
            Reading text, set for whole paragraphs. See{' '}
            <ExternalLink href="https://kavu.example">the guide</ExternalLink> or run{' '}
            <code className="font-mono text-sm">git status --short</code> first.
          </p>
          <span className="text-ink-500">Frame text, for labels and lists</span>
          <span className="text-sm text-ink-500">Small text, 12 minutes ago</span>
        </div>
      </Row>
      <Row title="Buttons">
        {variants.map((variant) => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
      </Row>
      <Row title="Sizes and states">
        <Button size="sm">Small</Button>
        <Button>Default</Button>
        <Button size="lg">Large</Button>
        <Button disabled>
          <Spinner />
          Saving
        </Button>
        <Button variant="secondary" disabled>
          Disabled
        </Button>
        {(['icon-sm', 'icon', 'icon-lg'] as const).map((size) => (
          <Tooltip key={size} text="Notifications">
            <Button variant="ghost-icon" size={size} aria-label="Notifications">
              <Bell size={16} />
            </Button>
          </Tooltip>
        ))}
        <CountBadge count={3} label="unread" />
        <CountBadge count={120} />
      </Row>
      <Row title="Fields">
        <div className="grid w-full grid-cols-2 gap-2">
          <Input placeholder="Project name" aria-label="Project name" />
          <Input defaultValue="Quarterly report" aria-label="Project" />
          <Input disabled defaultValue="Not to be changed" aria-label="Held" />
          <SearchField label="Search agents" value={query} onChange={setQuery} />
          <Textarea
            className="col-span-2"
            rows={2}
            aria-label="Note"
            defaultValue="A longer note that grows as you type."
          />
        </div>
      </Row>
      <Row title="Forms and lists">
        <div className="w-full max-w-120">
          <FormParts />
        </div>
      </Row>
      <Row title="Floating">
        <Menu
          trigger={
            <Button variant="secondary">
              <MoreHorizontal size={14} />
              Menu
            </Button>
          }
        >
          <MenuLabel>Session</MenuLabel>
          <MenuItem icon={<Pencil size={14} />} hint="F2" onSelect={() => {}}>
            Rename
          </MenuItem>
          <MenuItem icon={<Copy size={14} />} onSelect={() => {}}>
            Copy link
          </MenuItem>
          <MenuCheckItem checked={isPinned} onCheckedChange={setPinned}>
            Keep on top
          </MenuCheckItem>
          <MenuSeparator />
          <MenuItem icon={<Trash2 size={14} />} destructive onSelect={() => {}}>
            Delete
          </MenuItem>
        </Menu>
        <Popover
          label="Details"
          trigger={
            <Button variant="secondary">
              <Settings size={14} />
              Popover
            </Button>
          }
        >
          <SpinnerLine text="Looking for devices..." />
        </Popover>
        <Button variant="secondary" onClick={() => setDialogOpen(true)}>
          Dialog
        </Button>
        <Dialog
          open={isDialogOpen}
          onClose={() => setDialogOpen(false)}
          title="Delete this session?"
          description="Its messages are removed from all your devices. Files that the agent has written stay."
          footer={
            <>
              <Button variant="secondary" onClick={() => setDialogOpen(false)}>
                Cancel
              </Button>
              <Button variant="destructive" onClick={() => setDialogOpen(false)}>
                Delete
              </Button>
            </>
          }
        />
      </Row>
      <Row title="Avatars">
        {[20, 24, 30, 40, 56].map((size) => (
          <AgentAvatar key={size} name="Ada Lovelace" size={size} />
        ))}
        <AgentAvatar name="Research" size={40} className="rounded-lg" />
      </Row>
      <Row title="Messages">
        <div className="flex w-full flex-col gap-2">
          <MessageBox tone="error">The service did not answer. Your draft is kept.</MessageBox>
          <MessageBox tone="warning">This folder is shared with two other agents.</MessageBox>
          <MessageBox tone="success">New code sent, please check your email inbox.</MessageBox>
          <MessageBox tone="info">Your agent goes on in the background.</MessageBox>
          <EmptyState title="Nothing here yet." action={<Button variant="secondary">New session</Button>} />
        </div>
      </Row>
    </>
  );
}
