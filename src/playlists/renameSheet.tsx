import { Sheet } from '@/ui/sheet';
import { NameRow } from './nameRow';
import { rename } from './operations';
import { beginRename, closeRenameSheet, endRename, useSheets } from './sheets';

async function save(name: string): Promise<void> {
  const begun = beginRename();
  if (begun) endRename(begun.token, await rename(begun.playlist, name));
}

export function RenameSheet() {
  const phase = useSheets((sheets) => sheets.rename);
  return (
    <Sheet visible={phase.name !== 'closed'} title="Rename playlist" onClose={closeRenameSheet}>
      {phase.name !== 'closed' && (
        <NameRow
          key={phase.token}
          initial={phase.playlist.Name ?? ''}
          button="Save"
          busy={phase.name === 'saving'}
          onSubmit={save}
        />
      )}
    </Sheet>
  );
}
