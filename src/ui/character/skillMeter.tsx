/** A skill's value as a bar, and for skills that may rise past 100 a second one. */
export function SkillMeter({ value, isOver }: { readonly value: number; readonly isOver: boolean }) {
  const percent = (share: number) => ({ width: `${Math.min(100, Math.max(0, share))}%` });
  return (
    <div class="skill-meter" aria-hidden="true">
      <i style={percent(value)} />
      {isOver && (
        <div>
          <i style={percent(value - 100)} />
        </div>
      )}
    </div>
  );
}
