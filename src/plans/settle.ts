/*
 * Records a payment between two people of a plan once the user has confirmed it. The payment is
 * saved as an expense of kind "transfer", which moves balances without counting as spent.
 */
import { db } from "../db/connection";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { isoDay } from "../foundation/rules/days";
import type { Payment } from "../model/money";
import { getEngine } from "../sync/engineInUse";
import { confirm } from "../ui/ask";
import { formatMoney } from "./amounts";
import { paymentId } from "./paymentId";
import { getExpense, type Plan } from "./planQueries";
import { firstName } from "./usePlanPeople";

interface Around {
  plan: Plan;
  usersById: ReadonlyMap<string, User>;
  meId: string;
}

/** Asks, since everybody's balance changes with it. */
export async function settle(payment: Payment, { plan, usersById, meId }: Around): Promise<void> {
  const { from, to, amountMinor } = payment;
  const money = formatMoney(amountMinor, plan.currency);
  const payer = firstName(usersById.get(from));
  const payee = firstName(usersById.get(to));
  // Worded from the side of whoever holds the phone, who may be neither of the two.
  const message =
    from === meId
      ? t("You paid {payee} {money}.", { payee, money })
      : to === meId
        ? t("{payer} paid you {money}.", { payer, money })
        : t("{payer} paid {payee} {money}.", { payer, payee, money });
  // As of now: the other person may record it while this one is asked.
  const id = paymentId(db, plan.id, payment);
  if (!(await confirm({ title: t("Record this payment?"), message, action: t("Record") }))) return;
  // Looked up after the question, since an entry with this id may have arrived meanwhile; saving
  // again is then skipped.
  if (getExpense(db, id)) return;
  // The payer lays out the whole amount and the payee has the only part: with 1500, balances of
  // -1500 and 1500 both become 0.
  getEngine().saveExpense({
    ...{ id, planId: plan.id, kind: "transfer", title: "", amountMinor, paidBy: from },
    ...{ splitMode: "amounts", parts: [{ userId: to, amountMinor }], category: null },
    ...{ spentOn: isoDay(), receiptBlobId: null },
  });
}
