/** For players without a guild: invitations, guilds to apply to, and founding one. */

import { useSignal } from '@preact/signals';
import { useLayoutEffect, useRef } from 'preact/hooks';
import type { GuildNews } from '../../../net/account/guild';
import { FOUNDER_RENOWN, MAX_NAME_LENGTH } from '../../../rules/online/guilds/guild';
import { FIRST_ARMS } from '../../../rules/online/guilds/heraldry';
import { renownLevel, renownProgress } from '../../../rules/online/renown';
import { messageBox } from '../../notify';
import { Button } from '../../parts/button';
import { ActionRow, Section } from '../../parts/rows';
import { focusFirst } from '../../parts/window';
import { t } from '../../words';
import { GuestNote, useIsGuest } from '../guestNote';
import { ArmsChooser, ArmsPicture } from './armsPicture';
import type { GuildDesk } from './guildDesk';

/**
 * Lists invitations and other guilds, and switches to a form for founding one. All requests go
 * through the desk, whose reply updates the guild window's data; once that data contains a guild,
 * the window shows its pages instead of this one. Guests see the same lists, but the rows for
 * joining, applying and founding are disabled for them. Founding also needs a certain level of
 * renown, and until it is reached a note tells how far the player has come.
 */
export function FindGuild({ desk, news }: { readonly desk: GuildDesk; readonly news: GuildNews }) {
  const founding = useSignal(false);
  const isGuest = useIsGuest();
  const { invitations, guilds, renown } = news;
  // The news carries renown as an amount, and the limit for founders is a level, so the amount is
  // converted before the two are compared.
  const level = renownLevel(renown);
  const mayFound = level >= FOUNDER_RENOWN;
  // Must stay below the hooks, which have to run in the same order at each drawing. Nothing here
  // sets the signal back, so the form stays until this component is removed.
  if (founding.value) return <Founding desk={desk} />;
  const ask = async (id: string, name: string, words: string) => {
    const buttons = [t('guilds.askIn'), t('keys.cancel')];
    // Shows the guild's own words before the player applies, or a standard text if it has none.
    // Only index 0, the button for applying, sends the request.
    if ((await messageBox(words || t('guilds.noWords'), { title: name, buttons })) !== 0) return;
    desk.act('askGuild', { guild: id }, t('guilds.asked', { name }));
  };
  return (
    <>
      <p class="message">{t('guilds.about')}</p>
      <GuestNote first why={t('account.refusal.guildsNeedAccount')} />
      {invitations.length > 0 && <Section title={t('guilds.invitations')} />}
      {invitations.map(({ id, name, tag, arms }) => (
        <ActionRow
          key={id}
          label={t('guilds.called', { name, tag })}
          value={
            <>
              <ArmsPicture arms={arms} /> {t('guilds.join')}
            </>
          }
          disabled={isGuest}
          onPress={() => desk.act('joinGuild', { guild: id }, t('guilds.joined', { name }))}
        />
      ))}
      {!mayFound && (
        <p class="message">
          {t('guilds.foundNote', { need: FOUNDER_RENOWN, have: level, percent: renownProgress(renown) })}
        </p>
      )}
      <ActionRow
        label={t('guilds.found')}
        note={mayFound ? t('guilds.mayFound', { need: FOUNDER_RENOWN, have: level }) : undefined}
        disabled={isGuest || !mayFound}
        first={!isGuest && mayFound && invitations.length === 0}
        onPress={() => {
          founding.value = true;
        }}
      />
      {guilds.length > 0 && <Section title={t('guilds.others')} />}
      {guilds.map(({ id, name, tag, arms, words, members, asked }) => (
        <ActionRow
          key={id}
          label={t('guilds.called', { name, tag })}
          note={t('guilds.members', { n: members })}
          disabled={asked || isGuest}
          value={
            <>
              <ArmsPicture arms={arms} /> {t(asked ? 'guilds.waits' : 'guilds.askIn')}
            </>
          }
          onPress={() => void ask(id, name, words)}
        />
      ))}
    </>
  );
}

/**
 * Keeps the name, tag and arms in its own signals. A refused request leaves the form in place with
 * everything that was entered, so the player can correct it and try again.
 */
function Founding({ desk }: { readonly desk: GuildDesk }) {
  const name = useSignal('');
  const tag = useSignal('');
  // The chooser hands over copies, so the shared first arms are not changed by editing.
  const arms = useSignal(FIRST_ARMS);
  const sheet = useRef<HTMLFormElement>(null);
  // The form takes the place of the list inside an open window, so the focus has to be moved into
  // it. A layout effect does this before the browser paints.
  useLayoutEffect(() => focusFirst(sheet.current), []);
  // Each entry holds the signal itself and not its present value, which lets one input handler
  // write to either field.
  const fields = [
    { text: name, label: t('guilds.name'), most: MAX_NAME_LENGTH },
    { text: tag, label: t('guilds.tag'), most: 4 },
  ];
  const found = () => {
    const wish = { name: name.value, tag: tag.value, arms: arms.value };
    // The name and tag are sent as typed. Only the name in the success message is trimmed here.
    desk.act('foundGuild', wish, t('guilds.founded', { name: name.value.trim() }));
  };
  // The browser's own submission would load a page and end the running game, so it is prevented.
  // The request goes out through the button's onPress.
  return (
    <form ref={sheet} class="account" onSubmit={(event) => event.preventDefault()}>
      {fields.map(({ text, label, most }, at) => (
        <label class="entry-field" key={label}>
          <span>{label}</span>
          <input
            class="choosable field"
            type="text"
            data-first={at === 0 ? '' : undefined}
            maxLength={most}
            spellcheck={false}
            value={text.value}
            onInput={(event) => {
              text.value = event.currentTarget.value;
            }}
          />
        </label>
      ))}
      <div>
        <ArmsChooser
          arms={arms.value}
          onChange={(next) => {
            // Writing the signal draws the chooser again with the new arms, since it holds none
            // itself.
            arms.value = next;
          }}
        />
      </div>
      <Button main submits onPress={found}>
        {t('guilds.found')}
      </Button>
    </form>
  );
}
