import type {
  ParentalRating,
  UserPolicy,
  VirtualFolderInfo,
} from '@jellyfin/sdk/lib/generated-client/models';
import { useState } from 'react';
import { NoteRow } from '@/servers/rowParts';
import { OptionSheet } from '@/ui/optionSheet';
import { ChoiceRow, SwitchRow } from '@/ui/settingsChoices';
import { Group, SettingsRow } from '@/ui/settingsRows';
import { toastWarning } from '@/ui/toast';
import {
  BITRATE_LIMITS,
  bitrateLimitLabel,
  hasLibrary,
  type PolicyDraft,
  type PolicyEdits,
  parentalRatingOptions,
  SYNCPLAY_OPTIONS,
  syncPlayLabel,
  toggleLibrary,
} from './policyRules';

type RightsProps = { draft: PolicyDraft; edit: (patch: PolicyEdits) => void };

/** Which libraries the user sees. */
export function LibraryAccessGroup({
  draft,
  edit,
  policy,
  libraries,
  libraryIds: ids,
  hasLost,
  failed,
}: RightsProps & {
  policy: UserPolicy;
  libraries: readonly VirtualFolderInfo[] | undefined;
  libraryIds: readonly string[];
  /** A library of the user's was removed or renamed. */
  hasLost: boolean;
  /** The libraries couldn't be read. */
  failed: boolean;
}) {
  // A new or renamed library has no id before its next scan: naming the others would take it from the user.
  const hasUnnamed = !!libraries && ids.length < libraries.length;
  const isFixed = draft.EnableAllFolders && (hasUnnamed || !ids.length);
  return (
    <Group
      title="Library access"
      footer={
        policy.IsAdministrator
          ? 'Administrators manage the server. Library access still decides what they see in apps.'
          : 'The user sees only the libraries that are on.'
      }
    >
      <SwitchRow
        icon="square.stack"
        label="All libraries"
        value={draft.EnableAllFolders}
        disabled={isFixed}
        last={!ids.length && !failed}
        onChange={(on) => edit({ EnableAllFolders: on, EnabledFolders: on ? [] : [...ids] })}
      />
      {failed && <NoteRow text="Could not load the libraries." />}
      {isFixed && hasUnnamed && (
        <NoteRow text="One library is new or was renamed. Until it is scanned, no library can be switched off." />
      )}
      {hasLost && (
        <NoteRow text="This user could see a library that was removed or renamed. A renamed one must be switched on again." />
      )}
      {libraries?.map(({ ItemId: id, Name }, at) =>
        id ? (
          <SwitchRow
            key={id}
            icon="folder"
            label={Name || 'Library'}
            value={hasLibrary(draft, id)}
            disabled={isFixed}
            last={at === libraries.length - 1}
            // With one missing, the others are never all.
            onChange={(on) => edit(toggleLibrary(draft, hasUnnamed ? [...ids, ''] : ids, id, on))}
          />
        ) : null,
      )}
    </Group>
  );
}

export function AllowedGroup({ draft, edit }: RightsProps) {
  return (
    <Group title="Allowed">
      <SwitchRow
        icon="arrow.down.circle"
        label="Downloads"
        value={draft.EnableContentDownloading}
        onChange={(on) => edit({ EnableContentDownloading: on })}
      />
      <SwitchRow
        icon="globe"
        label="Remote access"
        value={draft.EnableRemoteAccess}
        onChange={(on) => edit({ EnableRemoteAccess: on })}
      />
      <SwitchRow
        icon="film"
        label="Video transcoding"
        value={draft.EnableVideoPlaybackTranscoding}
        onChange={(on) => edit({ EnableVideoPlaybackTranscoding: on })}
      />
      <SwitchRow
        icon="music.note"
        label="Audio transcoding"
        value={draft.EnableAudioPlaybackTranscoding}
        onChange={(on) => edit({ EnableAudioPlaybackTranscoding: on })}
      />
      <ChoiceRow
        icon="person.2"
        label="SyncPlay"
        value={syncPlayLabel(draft.SyncPlayAccess)}
        options={SYNCPLAY_OPTIONS}
        selected={draft.SyncPlayAccess}
        last
        onSelect={(SyncPlayAccess) => edit({ SyncPlayAccess })}
      />
    </Group>
  );
}

/** Stands for "no limit" in the sheet, whose choices are texts or numbers. */
const NONE = -1;

export function LimitsGroup({
  draft,
  edit,
  ratings = [],
  failed,
}: RightsProps & { ratings: readonly ParentalRating[] | undefined; failed: boolean }) {
  const [isOpen, setOpen] = useState(false);
  const rating = draft.MaxParentalRating;
  const options = parentalRatingOptions(ratings).map(({ value, label }) => ({ value: value ?? NONE, label }));
  const label = options.find(({ value }) => value === (rating ?? NONE))?.label ?? String(rating);
  const open = () => {
    if (!failed) setOpen(true);
    else toastWarning('Could not load the ratings of the server.');
  };
  return (
    <Group title="Limits" footer="The bitrate limit applies to streams outside the home network.">
      <ChoiceRow
        icon="gauge"
        label="Max streaming bitrate"
        value={bitrateLimitLabel(draft.RemoteClientBitrateLimit)}
        options={BITRATE_LIMITS}
        selected={draft.RemoteClientBitrateLimit}
        onSelect={(RemoteClientBitrateLimit) => edit({ RemoteClientBitrateLimit })}
      />
      <SettingsRow icon="lock.fill" label="Max parental rating" value={label} onPress={open} last />
      <OptionSheet
        visible={isOpen}
        title="Max parental rating"
        options={options}
        selected={[rating ?? NONE]}
        onSelect={(value) => edit({ MaxParentalRating: value === NONE ? null : value })}
        onClose={() => setOpen(false)}
      />
    </Group>
  );
}
