import { filesSupported } from './files.web';
import { pathNames } from './storedPath';
import type { TransferEvents, TransferRequest, Transfers } from './transfers';
import { Emitter } from './web/emitter';
import { FOLDER, onReport, order, orderAnswer } from './web/fileOrders';

class WebTransfers extends Emitter<TransferEvents> implements Transfers {
  private isListening = false;

  open(request: TransferRequest) {
    if (!this.isListening)
      onReport((report) => {
        if ('name' in report) this.tell(report.name, report.event as never);
      });
    this.isListening = true;
    order({ open: request });
  }
  save(id: string, path: string, at: number) {
    order({ save: id, names: [FOLDER, ...pathNames(path)], at });
  }
  close(id: string) {
    return orderAnswer({ close: id }, (report) => 'closed' in report && report.closed === id);
  }
  /** A browser shows none, and goes on by itself. */
  setNotice() {}
}

export const transfers: Transfers | null = filesSupported() ? new WebTransfers() : null;
