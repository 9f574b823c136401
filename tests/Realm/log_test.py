"""The realm's log, whatever strangers do to have much in it."""
import contextlib
import io
import os
import tempfile
import unittest.mock

from stage import PROJECT     # it finds the realm, too
import log
from authentication import AuthenticationConnection


class Logs(unittest.TestCase):
    def setUp(self):
        self.addCleanup(log.sum_up)

    def test_sums_up_what_one_address_repeats(self):
        """Others are heard meanwhile."""
        def call(address):
            return AuthenticationConnection(None, None, unittest.mock.Mock(**{"get_extra_info.return_value": (address, 1)}))

        def fail(line, number):
            line.log(f"wrong name or password for {number}")

        greedy = [call("192.0.2.6") for _ in range(3)]
        with contextlib.redirect_stdout(io.StringIO()) as told:
            for number in range(2 * log.MOST_ALIKE):
                fail(greedy[number % 3], number)
            greedy[0].log("something else")
            fail(call("192.0.2.7"), "a friend")
            self.assertEqual(told.getvalue().count("\n"), log.MOST_ALIKE + 2)
            log.sum_up()
            *_, summed = told.getvalue().splitlines()
            self.assertRegex(summed, f"192.0.2.6: {log.MOST_ALIKE} more lines .*{2 * log.MOST_ALIKE - 1}")
            fail(greedy[0], "later")
            self.assertTrue(told.getvalue().endswith("later\n"))

    def test_keeps_the_newer_half_of_a_large_file(self):
        """However its file was opened."""
        for mode in "w", "a":
            with self.subTest(mode), tempfile.NamedTemporaryFile() as file, open(file.name, mode) as output, \
                    unittest.mock.patch.object(log, "MOST_SIZE", 1000):
                for number in range(500):
                    print(f"line {number}", file=log.Log(output), flush=True)
                    self.assertLessEqual(file.seek(0, io.SEEK_END), 1000)
                file.seek(0)
                numbers = [int(line.removeprefix(b"line ")) for line in file]
                self.assertEqual(numbers, list(range(numbers[0], 500)))
                self.assertGreater(len(numbers), 40)

    def test_goes_on_at_the_end_of_a_file_that_another_program_has_emptied(self):
        """As those do that keep logs small: nothing but zeros would stand where the former lines were."""
        with tempfile.NamedTemporaryFile() as file, open(file.name, "w") as output:
            written = log.Log(output)
            print("before", file=written, flush=True)
            os.truncate(file.name, 0)
            print("after", file=written, flush=True)
            self.assertEqual(file.read(), b"after\n")

    def test_does_not_wait_for_a_terminal_that_stands_still(self):
        """Nor for a pipe that nobody reads. Others who write there do. What comes through are whole lines."""
        for ends in os.openpty(), os.pipe():
            with open(ends[0], "rb", buffering=0) as read, open(ends[1], "w") as output, open(os.dup(ends[1]), "w") as others:
                written = log.Log(output)
                for _ in range(5000):
                    print("a line of some length, as they are", file=written, flush=True)
                self.assertTrue(os.get_blocking(others.fileno()))
                os.set_blocking(read.fileno(), False)
                came = b""
                for _ in range(1000):
                    came += read.read(1 << 20) or b""
                    written.flush()
                self.assertEqual({*came.splitlines()}, {b"a line of some length, as they are"})

    def test_has_each_fault_once(self):
        def fail(number):
            raise ValueError(number)

        with unittest.mock.patch("traceback.print_exception") as told:
            for number in range(9):
                try:
                    fail(number)
                except ValueError as fault:
                    log.tell_fault(fault)
        told.assert_called_once()


if __name__ == "__main__":
    unittest.main()
