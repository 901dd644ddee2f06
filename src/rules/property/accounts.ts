/** Bank accounts: one per region, and separate ones for the shared world. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { formula } from '../combat/registry';
import type { Entity } from '../entity';
import { planCarryTransfer } from '../items/carry';
import { type ItemRecord, mayPartWith } from '../items/item';
import { makeByName, makeGold } from '../items/makeItem';
import { addItemToList, countOf, takeFromList } from '../items/stacks';
import { templateNamed } from '../items/templates';
import { isHeldByGold } from '../items/weight';
import { pay, servicePrice } from '../shops/services';

export interface BankAccount {
  readonly region: number;
  /** Belongs to the character in the shared world. */
  readonly rarezi: boolean;
  accountGold: number;
  /** Debt including interest. */
  loan: number;
  /** Game minute; 0 without a loan. */
  loanDue: number;
  /** A loan is overdue, and the bank has told the court. */
  defaulted?: boolean;
}

/** The account in a region. Opens one if there is none. */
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

// --- Letters of credit: gold without weight, accepted by all banks

const LETTER = templateNamed('Letter of Credit').index;
const MIN_LETTER = 100;

const letterOver = (gold: number): ItemRecord => ({ ...makeByName('Letter of Credit'), value: gold });

/** Gold that a letter costs, including the fee. */
export const letterPrice = (gold: number): number => gold + Math.ceil(gold * servicePrice('letter'));

export function buyLetter(customer: Entity, account: BankAccount, gold: number): ItemRecord | null {
  if (!isAmount(gold) || gold < MIN_LETTER || account.accountGold < letterPrice(gold)) return null;
  account.accountGold -= letterPrice(gold);
  return addItemToList(customer.items, letterOver(gold));
}

/**
 * Pays in gold, or by letter of credit if the customer could not move with so much gold. Returns a letter over this
 * amount, to show its name; null if paid in gold.
 */
export function payReward(customer: Entity, gold: number): ItemRecord | null {
  if (isHeldByGold({ ...customer, gold: customer.gold + gold })) {
    const letter = letterOver(gold);
    // Added to an existing letter. Otherwise letters would fill the pack.
    const known = lettersOf(customer).find((one) => countOf(one) === 1);
    if (known) known.value += gold;
    else addItemToList(customer.items, letter);
    return letter;
  }
  customer.gold += gold;
  return null;
}

export const lettersOf = ({ items }: Entity): readonly ItemRecord[] =>
  items.filter((item) => item.templateIndex === LETTER && mayPartWith(item));

/** Deposits all letters of the customer. Returns the amount. */
export function depositLetters(customer: Entity, account: BankAccount): number {
  let gold = 0;
  for (const letter of lettersOf(customer)) {
    const taken = takeFromList(customer.items, letter);
    if (taken) gold += taken.value * countOf(taken);
  }
  account.accountGold += gold;
  return gold;
}

/** Gold and letters of credit together. */
export const goldWithLetters = (customer: Entity): number =>
  lettersOf(customer).reduce((sum, letter) => sum + letter.value * countOf(letter), customer.gold);

/**
 * Pays with gold, and with letters if that is not enough; the change is given in gold. Takes nothing if both
 * together are too little.
 */
export function payWithLetters(customer: Entity, gold: number): boolean {
  const letters = [...lettersOf(customer)];
  if (!(gold >= 0) || goldWithLetters(customer) < gold) return false;
  for (let letter = letters.pop(); letter && customer.gold < gold; letter = letters.pop()) {
    const taken = takeFromList(customer.items, letter);
    if (taken) customer.gold += taken.value * countOf(taken);
  }
  return pay(customer, gold);
}

/**
 * Pays at a bank what gold and letters allow. The rest of a letter goes to the account if the customer could not carry it
 * away. Returns the part that is missing.
 */
export function payAtBank(customer: Entity, account: BankAccount, gold: number): number {
  const letters = lettersOf(customer).length;
  const paid = Math.min(gold, goldWithLetters(customer));
  payWithLetters(customer, paid);
  if (lettersOf(customer).length < letters && planCarryTransfer(customer, makeGold(1)).short) {
    account.accountGold += customer.gold;
    customer.gold = 0;
  }
  return gold - paid;
}

// --- Loans

const LOAN_DAYS = 360;
const loanPerLevel = formula('loanPerLevel', (): number => 1000);

export const maxLoan = ({ level }: Entity, { defaulted, loan }: BankAccount): number =>
  defaulted || loan > 0 ? 0 : level * loanPerLevel();

export function borrow(customer: Entity, account: BankAccount, gold: number, now: number): boolean {
  if (!isAmount(gold) || gold > maxLoan(customer, account)) return false;
  account.loan = gold + Math.ceil(gold * servicePrice('loan'));
  account.loanDue = now + LOAN_DAYS * MINUTES_PER_DAY;
  customer.gold += gold;
  return true;
}

/** Pays back up to `gold`, first from the purse and then from the account. Returns the amount paid. */
export function repay(customer: Entity, account: BankAccount, gold: number): number {
  const due = Math.min(Math.max(0, Math.floor(gold)), account.loan);
  const carried = Math.min(due, customer.gold);
  const kept = Math.min(due - carried, account.accountGold);
  customer.gold -= carried;
  account.accountGold -= kept;
  account.loan -= carried + kept;
  if (account.loan === 0) closeLoan(account);
  return carried + kept;
}

/** Days before a loan is due on which the bank reminds its customer. */
const REMINDER_DAYS = [30, 7, 1];

/** Accounts whose customer is reminded between two game minutes. */
export const loansToRemind = (accounts: readonly BankAccount[], after: number, now: number) =>
  accounts.filter(({ loan, loanDue }) =>
    REMINDER_DAYS.some((days) => {
      const at = loanDue - days * MINUTES_PER_DAY;
      return loan > 0 && at > after && at <= now;
    }),
  );

/**
 * Collects overdue loans from the accounts, every day until they are paid. Returns the regions where a loan has become
 * overdue and could not be collected.
 */
export function collectLoans(accounts: readonly BankAccount[], now: number): readonly number[] {
  return accounts.flatMap((account) => {
    if (account.loan === 0 || now < account.loanDue) return [];
    const taken = Math.min(account.loan, account.accountGold);
    account.accountGold -= taken;
    account.loan -= taken;
    if (account.loan === 0) closeLoan(account);
    if (account.loan === 0 || account.defaulted) return [];
    account.defaulted = true;
    return [account.region];
  });
}

/**
 * Pays the loans of a customer who leaves everything to an heir, from the accounts and then from `gold`. What is missing
 * is forgiven. Returns the rest of the gold.
 */
export function settleEstate(accounts: readonly BankAccount[], gold: number): number {
  let left = gold;
  for (const account of accounts) {
    const kept = Math.min(account.loan, account.accountGold);
    account.accountGold -= kept;
    left = Math.max(0, left - (account.loan - kept));
    account.loan = 0;
    closeLoan(account);
  }
  return left;
}

/** Once everything is paid, the bank lends again. */
function closeLoan(account: BankAccount): void {
  account.loanDue = 0;
  delete account.defaulted;
}
