import { useAnnounced } from '../parts/notice';
import { t } from '../words';

/** How many points the player can still spend. Screen readers hear each change. */
export function PointsLeft({ n, note }: { readonly n: number; readonly note?: string }) {
  const words = t('chargen.pointsLeft', { n });
  useAnnounced(`${n} ${words}`);
  return (
    <p class="pool">
      <b>{n}</b> {words}
      {note && ` · ${note}`}
    </p>
  );
}
