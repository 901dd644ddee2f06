/** Gold at a bank: one account for each region, and one more of each where one plays with others. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { formula } from '../combat/registry';
import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
import { makeByName } from '../items/makeItem';
import { addItemToList, countOf, takeFromList } from '../items/stacks';
import { templateNamed } from '../items/templates';
import { pay, servicePrice } from '../shops/services';

export interface BankAccount {
  readonly region: number;
  /** Of the character who plays with others. */
  readonly rarezi: boolean;
  accountGold: number;
  /** What is owed, interest and all. */
  loan: number;
  /** Game minute at which it is due; 0 without a loan. */
  loanDue: number;
  /** A loan was never paid back: no bank of the region lends again. */
  defaulted?: boolean;
}

/** The region's account, opened when it is first asked for. */
export function accountOf(accounts: BankAccount[], region: number, rarezi = false): BankAccount {
  const found = accounts.find((account) => account.region === region && account.rarezi === rarezi);
  if (found) return found;
  const opened: BankAccount = { region, rarezi, accountGold: 0, loan: 0, loanDue: 0 };
  accounts.push(opened);
  return opened;
}

const isAmount = (gold: number) => Number.isSafeInteger(gold) && gold > 0;

export function deposit(customer: Entity, account: BankAccount, gold: number): boolean {
  if (!isAmount(gold) || !pay(customer, gold)) return false;
  account.accountGold += gold;
  return true;
}

export function withdraw(customer: Entity, account: BankAccount, gold: number): boolean {
  if (!isAmount(gold) || account.accountGold < gold) return false;
  account.accountGold -= gold;
  customer.gold += gold;
  return true;
}

// --- Letters of credit: gold that weighs nothing, and that any bank takes

const LETTER = templateNamed('Letter of Credit').index;
const LEAST_LETTER = 100;

/** What a letter over so much gold takes from the account. */
export const letterPrice = (gold: number): number => gold + Math.ceil(gold * servicePrice('letter'));

export function buyLetter(customer: Entity, account: BankAccount, gold: number): ItemRecord | null {
  if (!isAmount(gold) || gold < LEAST_LETTER || account.accountGold < letterPrice(gold)) return null;
  account.accountGold -= letterPrice(gold);
  const letter = { ...makeByName('Letter of Credit'), value: gold };
  return addItemToList(customer.items, letter);
}

export const lettersOf = ({ items }: Entity): readonly ItemRecord[] =>
  items.filter(({ templateIndex, questItem }) => templateIndex === LETTER && !questItem);

/** Pays in every letter that the customer has; answers the gold. */
export function depositLetters(customer: Entity, account: BankAccount): number {
  let gold = 0;
  for (const letter of lettersOf(customer)) {
    const taken = takeFromList(customer.items, letter);
    if (taken) gold += taken.value * countOf(taken);
  }
  account.accountGold += gold;
  return gold;
}

/** Pays with gold, and with letters for what is missing; the change is gold. Takes nothing when both are too little. */
export function payWithLetters(customer: Entity, gold: number): boolean {
  const letters = [...lettersOf(customer)];
  const worth = letters.reduce((sum, letter) => sum + letter.value * countOf(letter), 0);
  if (!(gold >= 0) || customer.gold + worth < gold) return false;
  for (let letter = letters.pop(); letter && customer.gold < gold; letter = letters.pop()) {
    const taken = takeFromList(customer.items, letter);
    if (taken) customer.gold += taken.value * countOf(taken);
  }
  return pay(customer, gold);
}

// --- Loans

const LOAN_DAYS = 360;
const loanPerLevel = formula('loanPerLevel', (): number => 1000);

export const mostLent = ({ level }: Entity, { defaulted, loan }: BankAccount): number =>
  defaulted || loan > 0 ? 0 : level * loanPerLevel();

export function borrow(customer: Entity, account: BankAccount, gold: number, now: number): boolean {
  if (!isAmount(gold) || gold > mostLent(customer, account)) return false;
  account.loan = gold + Math.ceil(gold * servicePrice('loan'));
  account.loanDue = now + LOAN_DAYS * MINUTES_PER_DAY;
  customer.gold += gold;
  return true;
}

/** Pays back as much as there is of an amount, from the purse first; answers what was paid. */
export function repay(customer: Entity, account: BankAccount, gold: number): number {
  const due = Math.min(Math.max(0, Math.floor(gold)), account.loan);
  const carried = Math.min(due, customer.gold);
  const kept = Math.min(due - carried, account.accountGold);
  customer.gold -= carried;
  account.accountGold -= kept;
  account.loan -= carried + kept;
  if (account.loan === 0) account.loanDue = 0;
  return carried + kept;
}

/** Takes what is overdue from the accounts; answers the regions in which a debt is left that will not be paid. */
export function collectLoans(accounts: readonly BankAccount[], now: number): readonly number[] {
  return accounts.flatMap((account) => {
    if (account.loan === 0 || now < account.loanDue) return [];
    const taken = Math.min(account.loan, account.accountGold);
    account.accountGold -= taken;
    account.loan -= taken;
    account.loanDue = 0;
    if (account.loan === 0) return [];
    account.loan = 0;
    account.defaulted = true;
    return [account.region];
  });
}
