import { usePageParams } from '@/navigation/params';
import { EmptyState } from '@/ui/states';
import { useAdminWide } from './kit/layout';
import { AdminGate, AdminPage } from './kit/page';
import { ADMIN_SECTIONS } from './sections';

/** One section on a page of its own. */
export function AdminSectionScreen() {
  const { serverId, section: key } = usePageParams<{ serverId: string; section: string }>();
  const isWide = useAdminWide();
  const section = ADMIN_SECTIONS.find((one) => one.key === key);
  if (!section) return <EmptyState icon="checkmark.shield" title="This page does not exist" />;
  const { label, draw, drawWide } = section;
  return (
    <AdminGate serverId={serverId} title={label}>
      {(target) =>
        isWide && drawWide ? (
          drawWide(target)
        ) : (
          <AdminPage target={target} title={label} wide>
            {draw(target)}
          </AdminPage>
        )
      }
    </AdminGate>
  );
}
