/*
 * Prints the notes on what has to stay open, connected or switched on for waiting orders and tasks
 * to run. It keeps no state of its own: what shows follows from the three lists and the app's
 * mode. The notes are tested independently, so several can stand together, and with nothing to
 * tell the box stays empty.
 */
import { t } from "../../shared/i18n/t.ts";
import type { Armed } from "../account/armed.ts";
import { useApp } from "../base/app-context.ts";
import { isMac } from "../base/platform.ts";
import { asksTerminal, type Conditional, type Task } from "./texts.ts";

/**
 * The lists may hold entries of whatever status; what still waits is picked out below, so a caller
 * need not filter first.
 */
interface NotesProps {
  tasks: readonly Task[];
  orders: readonly Conditional[];
  armed: readonly Armed[];
}

/** What has to stay switched on for the things that wait to happen. */
export function AutomationNotes({ tasks, orders, armed }: NotesProps) {
  // The simulation, app and MT5 notes about orders go by this list, so an order that is no longer
  // pending brings up none of them.
  const waiting = orders.filter(({ status }) => status === "pending");
  // One pending order kept outside MT5 is enough, and so is one pending task. A paused task
  // doesn't count: with one order in MT5 and one paused task this is false, and the paused note
  // shows instead.
  const needsApp = waiting.some(({ runs_in }) => runs_in !== "mt5") || tasks.some(({ status }) => status === "pending");
  const { mode } = useApp();
  /** An expert that hasn't heard of the simulation sends its orders all the same. */
  const isHeard = !armed.some(({ under_old_mode }) => under_old_mode);
  // The slip note leaves out tasks with waits_for set, even when their orders wait for a click.
  return (
    <div className="automation-notes">
      {mode !== "LIVE" && isHeard && waiting.length > 0 && (
        <p className="automation-warning">
          {t(
            "Simulasi: order bersyarat yang terpicu sekarang tidak dikirim. Yang masih menunggu saat LIVE diaktifkan akan dikirim sungguhan; batalkan bila hanya untuk latihan.",
          )}
        </p>
      )}
      {tasks.some(({ status }) => status === "paused") && (
        <p className="muted">{t("Tugas yang dijeda tidak berjalan sampai Anda menekan Lanjutkan.")}</p>
      )}
      {needsApp && (
        <p className="automation-warning">
          {isMac()
            ? t(
                "Tugas terjadwal dan order bersyarat yang dijaga ZUV berjalan selama ZUV terbuka dan akun tersambung. Jendela boleh ditutup atau diminimalkan; jangan keluar dari aplikasi.",
              )
            : t(
                "Tugas terjadwal dan order bersyarat yang dijaga ZUV berjalan selama ZUV terbuka dan akun tersambung. Jendela boleh diminimalkan; jangan keluar dari aplikasi.",
              )}
        </p>
      )}
      {waiting.some(({ needs_app }) => needs_app) && (
        <p className="automation-warning">
          {t(
            "Sebagian order bersyarat dijaga ZUV, bukan EA di MT5. EA bekerja juga saat ZUV ditutup, jadi hanya menjaga yang pasti muat di batas risiko, walau semua stop loss kena. Begitu muat, EA menjaganya lagi.",
          )}
        </p>
      )}
      {tasks.some((task) => task.status === "pending" && asksTerminal(task)) && (
        <p className="automation-warning">
          {t(
            "Tugas yang meminta AI dikerjakan AI di Terminal. Bila belum ada yang siap, ZUV memulai satu. Jawabannya muncul di sana.",
          )}
        </p>
      )}
      {tasks.some(({ orders_wait, waits_for }) => orders_wait && !waits_for) && (
        <p className="automation-warning">
          {t(
            "AI di Terminal hanya menyiapkan order. Order dari tugas itu, juga untuk menutup posisi, menunggu klik Anda di slip dan tidak terkirim selama Anda pergi.",
          )}
        </p>
      )}
      {waiting.some(({ runs_in }) => runs_in === "mt5") && (
        <p className="automation-warning">
          {t(
            "Order bersyarat yang dijaga EA di MT5 tetap berjalan walau ZUV ditutup, selama MT5 hidup dengan EA terpasang dan Algo Trading menyala. Batas risiko yang dipakai adalah yang terakhir dikirim ZUV.",
          )}{" "}
          {t(
            "EA mengirim masing-masing hanya selama MT5 login ke akunnya. Saat ZUV ditutup, EA versi lama bisa mengirimnya di akun lain.",
          )}
        </p>
      )}
    </div>
  );
}
